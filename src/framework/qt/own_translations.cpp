/*
 * Supplies translations for texts of Qt's own dialogs, such as those for printing and for choosing
 * files, from a table built into the program. Qt calls translate() with an English source text;
 * the table is searched for exactly that text, and of() picks the column for the translator's
 * language. A hit comes back as a QString. A missing row or an empty column comes back as a null
 * one, on which Qt goes on to the next installed translator and at last shows the source text.
 */
#include "framework/qt/own_translations.h"

#include <string_view>

namespace framework::qt {
namespace {

using foundation::Language;

/// Nothing where Qt has one of its own, or where the language needs none.
struct Row {
  // The English text exactly as Qt passes it, and the key of the row. Ampersands, colons, line
  // breaks and spaces all count: "Cancel" and "&Cancel" are two rows, as are "Type" and "Type:".
  // If a text differs by one character from the one Qt asks for, its row is not found and nothing
  // reports it.
  std::string_view source;
  // The columns are filled by position, and those left out at the end of a row stay null: {"Open",
  // "Deschide", "Otvoriť"} has Romanian and Slovak but null for French, Spanish and Hungarian. A
  // language in the middle cannot just be left out. A row with Romanian and French alone needs
  // nullptr in the Slovak place, or Slovak users would see the French text. A new column belongs
  // at the end, since one put in between would shift the texts of existing rows; it needs a case
  // in of() as well.
  const char *romanian, *slovak = nullptr, *french = nullptr, *spanish = nullptr,
                        *hungarian = nullptr;
};

// A translation must keep what Qt fills in or acts on. "%1" is replaced after the translation, so
// it has to appear in each column that has a text. "&" marks the letter that works with Alt and
// may move, as from "&Yes" to "Án&o". Long texts are split into adjacent literals that the
// compiler joins, so a comma belongs only after the last piece: one too many pushes the rest into
// the next language, one too few merges two languages.
constexpr Row rows[] = {
    {"Pages", "Pagini", "Strany", "Pages", "Páginas", "Oldalak"},
    {"Off", "Dezactivat", "Vypnuté", "Désactivée", "Desactivada", "Ki"},
    {"Double Sided Printing", "Tipărire față-verso", "Obojstranná tlač", "Impression recto verso",
     "Impresión a doble cara", "Kétoldalas nyomtatás"},
    {"Long side binding", "Legare pe latura lungă", "Väzba na dlhšej strane",
     "Reliure sur le bord long", "Encuadernación por el lado largo", "Kötés a hosszú oldalon"},
    {"Short side binding", "Legare pe latura scurtă", "Väzba na kratšej strane",
     "Reliure sur le bord court", "Encuadernación por el lado corto", "Kötés a rövid oldalon"},
    {"Printer Properties", "Proprietățile imprimantei", "Vlastnosti tlačiarne",
     "Propriétés de l’imprimante"},
    {"Advanced", "Avansat", "Rozšírené", "Avancé", "Avanzado", "Speciális"},
    {"Specify pages or ranges separated by commas. Ranges are specified by two numbers separated "
     "by a hyphen. E.g: 3,5-7,9 prints pages 3, 5, 6, 7 and 9.",
     "Pagini sau intervale, separate prin virgule. 3,5-7,9 tipărește paginile 3, 5, 6, 7 și 9.",
     "Strany alebo rozsahy oddelené čiarkami. 3,5-7,9 vytlačí strany 3, 5, 6, 7 a 9.",
     "Pages ou plages séparées par des virgules. 3,5-7,9 imprime les pages 3, 5, 6, 7 et 9.",
     "Páginas o rangos separados por comas. 3,5-7,9 imprime las páginas 3, 5, 6, 7 y 9.",
     "Oldalak vagy tartományok vesszővel elválasztva. 3,5-7,9 a 3., 5., 6., 7. és 9. oldalt "
     "nyomtatja."},
    {"Invalid Pages Definition", "Pagini nevalide", "Neplatné strany", "Pages non valides",
     "Páginas no válidas", "Érvénytelen oldalak"},
    {"%1 does not follow the correct syntax. Please use ',' to separate ranges and pages, '-' to "
     "define ranges and make sure ranges do not intersect with each other.",
     "„%1” nu poate fi citit. Scrieți pagini și intervale care nu se suprapun, de exemplu 1-3,5.",
     "„%1“ sa nedá prečítať. Zadajte strany a rozsahy, ktoré sa neprekrývajú, napríklad 1-3,5.",
     "« %1 » est illisible. Saisissez des pages et des plages qui ne se chevauchent pas, par "
     "exemple 1-3,5.",
     "«%1» no se puede leer. Escriba páginas y rangos que no se solapen, como 1-3,5.",
     "A(z) „%1” nem értelmezhető. Adjon meg egymást nem fedő oldalakat és tartományokat, például "
     "1-3,5."},
    {"Duplex Settings Conflicts", "Setări incompatibile", "Nezlučiteľné nastavenia",
     "Réglages incompatibles", "Ajustes incompatibles", "Ütköző beállítások"},
    {"There are conflicts in duplex settings. Do you want to fix them?",
     "Setările pentru tipărirea față-verso nu se potrivesc. Doriți să le corectați?",
     "Nastavenia obojstrannej tlače sa navzájom vylučujú. Chcete ich opraviť?",
     "Les réglages d’impression recto verso sont incompatibles. Voulez-vous les corriger ?",
     "Los ajustes de impresión a doble cara no son compatibles. ¿Desea corregirlos?",
     "A kétoldalas nyomtatás beállításai ütköznek. Kijavítja őket?"},
    {"Page Setup Conflicts", "Setări incompatibile", "Nezlučiteľné nastavenia",
     "Réglages incompatibles", "Ajustes incompatibles", "Ütköző beállítások"},
    {"There are conflicts in page setup options. Do you want to fix them?",
     "Setările paginii nu se potrivesc. Doriți să le corectați?",
     "Nastavenia strany sa navzájom vylučujú. Chcete ich opraviť?",
     "Les réglages de page sont incompatibles. Voulez-vous les corriger ?",
     "Los ajustes de página no son compatibles. ¿Desea corregirlos?",
     "Az oldalbeállítások ütköznek. Kijavítja őket?"},
    {"Advanced Option Conflicts", "Setări incompatibile", "Nezlučiteľné nastavenia",
     "Réglages incompatibles", "Ajustes incompatibles", "Ütköző beállítások"},
    {"There are conflicts in some advanced options. Do you want to fix them?",
     "Unele opțiuni avansate nu se potrivesc. Doriți să le corectați?",
     "Niektoré rozšírené možnosti sa navzájom vylučujú. Chcete ich opraviť?",
     "Certaines options avancées sont incompatibles. Voulez-vous les corriger ?",
     "Algunas opciones avanzadas no son compatibles. ¿Desea corregirlas?",
     "Néhány speciális beállítás ütközik. Kijavítja őket?"},
    {"There are conflicts in some options. Please fix them.",
     "Unele opțiuni nu se potrivesc. Corectați-le.",
     "Niektoré možnosti sa navzájom vylučujú. Opravte ich.",
     "Certaines options sont incompatibles. Corrigez-les.",
     "Algunas opciones no son compatibles. Corríjalas.",
     "Néhány beállítás ütközik. Javítsa ki őket."},
    {"Automatic", "Automat", "Automaticky"},
    {"Page Set:", "Set de pagini:", "Skupina strán:"},
    {"All Pages", "Toate paginile", "Všetky strany"},
    {"Odd Pages", "Pagini impare", "Nepárne strany"},
    {"Even Pages", "Pagini pare", "Párne strany"},
    {"Page Layout", "Aranjarea paginii", "Rozloženie strán"},
    {"Page order:", "Ordinea paginilor:", "Poradie strán:"},
    {"Pages per sheet:", "Pagini pe foaie:", "Strán na hárok:"},
    {"Left to Right, Top to Bottom", "De la stânga la dreapta, de sus în jos",
     "Zľava doprava, zhora nadol"},
    {"Left to Right, Bottom to Top", "De la stânga la dreapta, de jos în sus",
     "Zľava doprava, zdola nahor"},
    {"Right to Left, Top to Bottom", "De la dreapta la stânga, de sus în jos",
     "Sprava doľava, zhora nadol"},
    {"Right to Left, Bottom to Top", "De la dreapta la stânga, de jos în sus",
     "Sprava doľava, zdola nahor"},
    {"Top to Bottom, Left to Right", "De sus în jos, de la stânga la dreapta",
     "Zhora nadol, zľava doprava"},
    {"Top to Bottom, Right to Left", "De sus în jos, de la dreapta la stânga",
     "Zhora nadol, sprava doľava"},
    {"Bottom to Top, Left to Right", "De jos în sus, de la stânga la dreapta",
     "Zdola nahor, zľava doprava"},
    {"Bottom to Top, Right to Left", "De jos în sus, de la dreapta la stânga",
     "Zdola nahor, sprava doľava"},
    {"Options 'Pages Per Sheet' and 'Page Set' cannot be used together.\nPlease turn one of those "
     "options off.",
     "„Pagini pe foaie” și „Set de pagini” nu pot fi folosite împreună. Dezactivați una dintre "
     "ele.",
     "„Strán na hárok“ a „Skupina strán“ sa nedajú použiť spolu. Jednu z nich vypnite."},
    {"Job Options", "Opțiunile lucrării", "Možnosti úlohy"},
    {"Job", "Lucrare", "Úloha"},
    {"Job Control", "Controlul lucrării", "Riadenie úlohy"},
    {"Job priority:", "Prioritate:", "Priorita:"},
    {"Scheduled printing:", "Tipărire programată:", "Naplánovaná tlač:"},
    {"Billing information:", "Date de facturare:", "Fakturačné údaje:"},
    {"Print Immediately", "Imediat", "Ihneď"},
    {"Hold Indefinitely", "Reține", "Podržať"},
    {"Day (06:00 to 17:59)", "Ziua (06:00–17:59)", "Cez deň (06:00 – 17:59)"},
    {"Night (18:00 to 05:59)", "Noaptea (18:00–05:59)", "V noci (18:00 – 05:59)"},
    {"Second Shift (16:00 to 23:59)", "Schimbul doi (16:00–23:59)", "Druhá zmena (16:00 – 23:59)"},
    {"Third Shift (00:00 to 07:59)", "Schimbul trei (00:00–07:59)", "Tretia zmena (00:00 – 07:59)"},
    {"Weekend (Saturday to Sunday)", "Sfârșit de săptămână", "Cez víkend"},
    {"Specific Time", "La o anumită oră", "V určitom čase"},
    {"Banner Pages", "Pagini de însoțire", "Sprievodné strany"},
    {"Start:", "Început:", "Začiatok:"},
    {"End:", "Sfârșit:", "Koniec:"},
    {"Standard", "Standard", "Štandardná"},
    {"Unclassified", "Neclasificat", "Neutajované"},
    {"Confidential", "Confidențial", "Dôverné"},
    {"Classified", "Clasificat", "Utajované"},
    {"Secret", "Secret", "Tajné"},
    {"Top Secret", "Strict secret", "Prísne tajné"},
    {"Print", "Tipărire"},
    {"&Print", "&Tipărește"},
    {"&Options >>", "&Opțiuni >>"},
    {"&Options <<", "&Opțiuni <<"},
    {"Printer", "Imprimantă"},
    {"&Name:", "&Nume:"},
    {"P&roperties", "P&roprietăți"},
    {"Location:", "Loc:"},
    {"Type:", "Tip:"},
    {"Output &file:", "&Fișier:"},
    {"Print to File (PDF)", "Tipărire în fișier (PDF)"},
    {"Local file", "Fișier local"},
    {"Write PDF file", "Scrie un fișier PDF"},
    {"Print To File ...", "Tipărire în fișier"},
    {"%1 is a directory.\nPlease choose a different file name.",
     "%1 este un dosar.\nAlegeți alt nume de fișier."},
    {"File %1 is not writable.\nPlease choose a different file name.",
     "Fișierul %1 nu poate fi scris.\nAlegeți alt nume de fișier."},
    {"%1 already exists.\nDo you want to overwrite it?",
     "%1 există deja.\nDoriți să îl suprascrieți?"},
    {"The 'From' value cannot be greater than the 'To' value.",
     "Prima pagină nu poate fi după ultima."},
    {"Copies", "Copii"},
    {"Copies:", "Copii:"},
    {"Print range", "Ce se tipărește"},
    {"Print all", "Tot"},
    {"Pages from", "Paginile de la"},
    {"to", "la"},
    {"Current Page", "Pagina curentă"},
    {"Selection", "Selecția"},
    {"Output Settings", "Tipărire"},
    {"Collate", "Sortează"},
    {"Reverse", "Ordine inversă"},
    {"Options", "Opțiuni"},
    {"Color Mode", "Culori"},
    {"Color", "Color"},
    {"Grayscale", "Tonuri de gri"},
    {"None", "Fără"},
    {"Page", "Pagină"},
    {"Paper", "Hârtie"},
    {"Page size:", "Format:"},
    {"Width:", "Lățime:"},
    {"Height:", "Înălțime:"},
    {"Paper source:", "Sursa hârtiei:"},
    {"Orientation", "Orientare"},
    {"Portrait", "Portret"},
    {"Landscape", "Peisaj"},
    {"Reverse portrait", "Portret întors"},
    {"Reverse landscape", "Peisaj întors"},
    {"Margins", "Margini"},
    {"top margin", "marginea de sus"},
    {"bottom margin", "marginea de jos"},
    {"left margin", "marginea din stânga"},
    {"right margin", "marginea din dreapta"},
    {"Custom", "Personalizat", "Vlastné"},
    {"Millimeters (mm)", "Milimetri (mm)"},
    {"Inches (in)", "Țoli (in)"},
    {"Points (pt)", "Puncte (pt)"},
    {"Look in:", "Caută în:"},
    {"File &name:", "&Nume fișier:"},
    {"Files of type:", "Tip de fișiere:"},
    {"Directory:", "Dosar:"},
    {"Directories", "Dosare"},
    {"&Open", "&Deschide"},
    {"&Save", "&Salvează"},
    {"&Choose", "&Alege"},
    {"Open", "Deschide", "Otvoriť"},
    {"Save", "Salvează", "Uložiť"},
    {"Save As", "Salvează ca"},
    {"Find Directory", "Alegeți un dosar"},
    {"All Files (*)", "Toate fișierele (*)"},
    {"Name", "Nume"},
    {"Size", "Dimensiune"},
    {"Type", "Tip"},
    {"Date Modified", "Modificat la"},
    {"Computer", "Computer"},
    {"Folder", "Dosar", "Priečinok", "Dossier", "Carpeta", "Mappa"},
    {"File", "Fișier", "Súbor", "Fichier", "Archivo", "Fájl"},
    {"Drive", "Unitate", "Disk", "Disque", "Unidad", "Meghajtó"},
    {"Unknown", "Necunoscut", "Neznáme", "Inconnu", "Desconocido", "Ismeretlen"},
    {"Back", "Înapoi"},
    {"Forward", "Înainte"},
    {"Parent Directory", "Dosarul de deasupra"},
    {"Create New Folder", "Dosar nou"},
    {"New Folder", "Dosar nou"},
    {"&New Folder", "Dosar &nou"},
    {"List View", "Listă"},
    {"Detail View", "Detalii"},
    {"&Rename", "&Redenumește"},
    {"&Delete", "Ș&terge"},
    {"Show &hidden files", "Arată fișierele &ascunse"},
    {"%1 already exists.\nDo you want to replace it?", "%1 există deja.\nDoriți să îl înlocuiți?"},
    {"%1\nFile not found.\nPlease verify the correct file name was given.",
     "%1\nFișierul nu a fost găsit. Verificați numele."},
    {"%1\nDirectory not found.\nPlease verify the correct directory name was given.",
     "%1\nDosarul nu a fost găsit. Verificați numele."},
    {"OK", "OK"},
    {"&OK", "&OK"},
    {"Cancel", "Anulează", "Zrušiť"},
    {"&Cancel", "&Anulează"},
    {"Close", "Închide", "Zavrieť"},
    {"&Yes", "&Da", "Án&o"},
    {"&No", "&Nu", "&Nie"},
    {"Apply", "Aplică", "Použiť"},
    {"Reset", "Resetează", "Obnoviť"},
};

// Gives the text of a row in one language, or null where the row has none. The pointer leads to a
// string literal, so it stays valid for the whole run and nobody frees it. The switch has no
// default: compilers that check switches over enums can then point out a language that was added
// to the enum but not here.
const char* of(const Row& row, Language language) {
  switch (language) {
    case Language::Romanian:
      return row.romanian;
    case Language::Slovak:
      return row.slovak;
    case Language::French:
      return row.french;
    case Language::Spanish:
      return row.spanish;
    case Language::Hungarian:
      return row.hungarian;
    // Neither has a column. English needs none, as the source texts are English already; German is
    // left to whichever other translator is installed.
    case Language::English:
    case Language::German:
      break;
  }
  return nullptr;
}

}  // namespace

// Qt may call this for any text that it looks up while the translator is installed, not just for
// those of dialogs. The unnamed parameters are the context, usually a class name, the
// disambiguation and the number for plurals. As the context is ignored, one row serves each class
// that uses the same source: "Cancel" reads the same in a file dialog and in a print dialog. In
// turn, two meanings of one English word cannot be told apart.
QString OwnTranslations::translate(const char*, const char* source, const char*, int) const {
  // Compares contents, not pointers, since row.source is a string_view; source must therefore not
  // be null. The first equal row decides, even if its column is empty: with French, "Save" is
  // found, of() gives null, fromUtf8() makes a null QString of it, and the search ends. With
  // Slovak the same row gives "Uložiť". A second row with the same source would have no effect, so
  // a further language goes into the row that exists.
  for (const Row& row : rows)
    if (row.source == source) return QString::fromUtf8(of(row, language_));
  // A null QString, as for an empty column. Null and empty differ here: Qt takes an empty string
  // that is not null as a translation and would show a blank label, while null makes it ask the
  // next translator.
  return {};
}

}  // namespace framework::qt
