#include "pdf_engine/redaction/names.h"

#include <unordered_set>

namespace pdf_editor::redact {
namespace {

using WordSet = std::unordered_set<std::string_view>;

WordSet words(std::string_view text) {
  WordSet set;
  while (!text.empty()) {
    const size_t end = std::min(text.find(' '), text.size());
    if (end > 0) set.insert(text.substr(0, end));
    text.remove_prefix(std::min(end + 1, text.size()));
  }
  return set;
}

constexpr std::string_view given_names =
    "Ádám Adél Adrián Adrienn Ágnes Ágota Ákos Albert Alexandra Alíz Amália Anasztázia András "
    "Andrea Anett Anikó Anita Anna Annamária Antal Antónia Anton Áron Árpád Attila Aurél Balázs "
    "Bálint Barbara Barna Barnabás Béla Bence Bendegúz Benedek Benjámin Bernadett Bertalan Bettina "
    "Boglárka Botond Brigitta Csaba Csenge Csilla Dániel Dávid Dénes Dezső Diána Domonkos Dominik "
    "Dóra Dorina Dorottya Ede Edina Edit Elemér Elek Elizabet Emese Emil Emma Endre Enikő Erik "
    "Erika Erzsébet Eszter Etelka Éva Fanni Ferenc Flóra Flórián Gábor Gabriella Gellért Gergely "
    "Gergő Géza Gizella Gréta György Györgyi Gyula Hajnalka Hanna Henrietta Henrik Hunor Ibolya "
    "Ildikó Ilona Imre Irén István Iván Izabella Janka János Jázmin Jenő Johanna József Judit "
    "Júlia "
    "Julianna Kálmán Károly Katalin Kata Kinga Kitti Klára Kornél Kornélia Krisztián Krisztina "
    "Kristóf Lajos Laura László Léna Levente Lili Lilla Lóránt Lőrinc Luca Magdolna Márk Marcell "
    "Margit Mária Marianna Márta Márton Máté Mátyás Melinda Mihály Miklós Milán Mónika Nándor "
    "Nikolett "
    "Noémi Nóra Norbert Olivér Orsolya Ottó Pál Patrik Péter Petra Piroska Réka Renáta Richárd "
    "Rita "
    "Róbert Roland Rozália Sándor Sára Soma Szabolcs Szilvia Szilárd Tamara Tamás Terézia Tibor "
    "Tímea "
    "Tünde Vera Veronika Viktor Viktória Vilmos Vince Vivien Zita Zoltán Zsigmond Zsófia Zsolt "
    "Zsombor Zsuzsanna "
    "Adrian Adriana Alexandru Alina Ana Anca Andrei Ion Ioan Ioana Ileana Constantin Cristian "
    "Cristina Daniel Daniela Doina Dumitru Elena Emilia Florin Gabriel Gabriela Gheorghe Ionuț "
    "Ionut "
    "Irina Iulia Liviu Lucian Magdalena Marian Maria Marius Mihaela Mihai Mircea Mirela Monica "
    "Nicolae Octavian Oana Ovidiu Paul Petru Radu Raluca Ramona Răzvan Razvan Roxana Rodica Sorin "
    "Ștefan Stefan Teodor Traian Valentin Vasile Viorel Vlad";

constexpr std::string_view family_names =
    "Nagy Kovács Tóth Szabó Horváth Varga Kiss Molnár Németh Farkas Balogh Papp Takács Juhász "
    "Lakatos "
    "Mészáros Oláh Simon Rácz Fekete Szilágyi Török Fehér Balázs Gál Szűcs Kocsis Pintér Fodor "
    "Orsós "
    "Sipos Szalai Magyar Lukács Gulyás Bíró Király Katona László Jakab Bogdán Fazekas Sándor Boros "
    "Kelemen Somogyi Antal Vincze Fülöp Orosz Hegedűs Deák Budai Bálint Pál Illés Vass Szőke Vörös "
    "Lengyel Bognár Novák Barta Jónás Szekeres Hajdu Máté Székely Gáspár Pásztor Bakos Dudás Virág "
    "Major Orbán Hegedüs Barna Nemes Tamás Faragó Soós Veres Kerekes Borbély Bárány Kozma Pataki "
    "Szász "
    "Halász Váradi Csonka Szántó Dobos Balla Győri Erdős Bodnár Tar Sárközi Bodó Fábián Bakó "
    "Sebestyén "
    "Márton Kun Szalay "
    "Popa Popescu Ionescu Radu Dumitru Dumitrescu Stan Stoica Gheorghe Gheorghiu Matei Ciobanu "
    "Rusu "
    "Constantin Marin Dinu Munteanu Moldovan Muntean Nistor Florea Dobre Barbu Nistorescu Lazăr "
    "Toma "
    "Ungureanu Mureșan Muresan Crișan Crisan Cristea Georgescu Marinescu Diaconu Stanciu Tudor "
    "Vasilescu "
    "Petrescu Neagu Pop Oprea Sandu Voicu Grigore Bucur Manole Sava Albu Suciu Roman Iancu Enache "
    "Avram "
    "Bălan Balan Costea Olteanu Lupu Lungu Preda Roșu Rosu Zamfir";

constexpr std::string_view no_names =
    "Nume Prenume Név Vezetéknév Keresztnév Numele Budapest Debrecen Szeged Miskolc Pécs Győr "
    "Nyíregyháza Kecskemét Székesfehérvár Szombathely Szolnok Eger Veszprém Sopron Kaposvár "
    "Zalaegerszeg Bucureşti București Cluj Napoca Timișoara Iași Constanța Brașov Oradea Sibiu "
    "Arad "
    "Bacău Magyarország Hungary Románia Romania Kft Zrt Bt Nyrt SRL SA Ltd Inc GmbH Utca Tér Út "
    "Körút "
    "Strada Bulevardul Január Február Március Április Május Június Július Augusztus Szeptember "
    "Október "
    "November December Hétfő Kedd Szerda Csütörtök Péntek Szombat Vasárnap Kérjük Tisztelt Kedves "
    "The "
    "Dear "
    // How people are addressed
    "Mrs Miss Mister Madam Frau Fräulein Herr Herrn Madame Monsieur Mademoiselle Señor Señora "
    "Señorita Doña Domnul Doamna Domnului Doamnei Domnișoara Pán Pani Doctor Professor";

}  // namespace

bool is_given_name(std::string_view word) {
  static const auto* set = new WordSet(words(given_names));
  return set->contains(word);
}
bool is_family_name(std::string_view word) {
  static const auto* set = new WordSet(words(family_names));
  return set->contains(word);
}
bool is_no_name(std::string_view word) {
  static const auto* set = new WordSet(words(no_names));
  return set->contains(word);
}

}  // namespace pdf_editor::redact
