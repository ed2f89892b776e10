/*
 * Holds the word tables by which field_names.cpp decides what a field asks for, whose data it is
 * and whether it may be remembered at all. Entries are compared with words that name_words has
 * already cut and folded, so they have to be written the same way: small letters, no accents, no
 * blanks or hyphens. A phrase of several words is written as one, because it is compared with
 * words put together. The concepts are tried from top to bottom, so their order is part of the
 * meaning.
 */
#pragma once

#include <span>
#include <string_view>

// What the names of form fields are made of in the languages of the program, in lower case and
// without accents.

namespace pdf_editor::forms::history {

/// What a field asks for, though every form calls it otherwise.
struct Concept {
  // Becomes the key under which values are stored, so another name here would no longer find what
  // was remembered under the old one. field_key also compares it with "mother" literally.
  std::string_view name;
  // Long means six letters or more, the limit in has_phrase. The span only points to an array,
  // which has to live as long as the table, as the constants below do.
  std::span<const std::string_view> anywhere;    ///< long ones also inside other words
  // These must equal one word or several in a row, whatever their length. Below six letters an
  // entry is tested the same way in both lists; the choice matters for longer ones.
  std::span<const std::string_view> whole = {};  ///< only as words of their own
};

namespace words {

// "emailcim" needs its own entry: written as one word it equals neither "email" nor "mail", and
// both are too short to be looked for inside it. "E-mail" becomes "e", "mail" and fits. Being the
// first concept, this one wins "Email address" from the address.
constexpr std::string_view email[] = {"email", "mail", "emailcim"};
// "telefon" has seven letters and is found inside longer words too, such as "telefonnummer".
// "phone" has five and is not, which is why "telephone" is listed as well.
constexpr std::string_view phone[] = {"phone",    "telephone", "telefon",     "mobil",
                                      "mobile",   "mobilszam", "telefonszam", "handy",
                                      "telefono", "telefonne"};
// "tel" has to be a word of its own, as in "Tel."; it is also a part of "hotel".
constexpr std::string_view phone_whole[] = {"tel", "tf"};
// "steuerid" also covers "steueridentifikationsnummer", which contains it. "taxid" is one letter
// short of that and fits only whole words, such as "TaxID", which is cut into "tax", "id".
constexpr std::string_view tax[] = {"adoszam",   "adoazonosito", "adoazonositojel", "taxnumber",
                                    "taxid",     "vatnumber",    "steuernummer",    "steuerid",
                                    "codfiscal", "numerofiscal", "danovecislo"};
// Such short ones occur inside ordinary words: "vat" in "private", "ust" in "customer", "dic" in
// "medical". "USt-IdNr" is cut at the hyphen, so its first word is "ust" and fits.
constexpr std::string_view tax_whole[] = {"vat", "cui", "cif", "nif", "dic", "ust", "tin"};
// "Social Security Number" is found here by its first two words. "security" is a code word too,
// but a field with a concept never gets that mark.
constexpr std::string_view taj[] = {"tajszam", "tajszama", "socialsecurity", "sozialversicherung"};
// These fit only between separators or changes of case, as in "TAJ_1", where the number falls away
// as a word of digits.
constexpr std::string_view taj_whole[] = {"taj", "ssn"};
// "idcard" can be found only because id_card_phrases has it too. Otherwise is_secret_name would
// see the "card" in it, and field_key would give up before it looks at any concept.
constexpr std::string_view personal_id[] = {"szemelyiigazolvany", "idcard",  "personalausweis",
                                            "rodnecislo",         "buletin", "obcianskypreukaz"};
// Three letters, so only a whole word fits; "CNP:" does, as the colon ends the word.
constexpr std::string_view personal_id_whole[] = {"cnp"};
// "Mother's name" is cut into "mother", "s", "name", hence the s in "mothersname". What is not
// listed does not count as this concept: "Mother's maiden name" fits only "name", which is refused
// for another person, and so gets the key "mother s maiden name".
constexpr std::string_view mother[] = {"anyjaneve",  "anyjaszuletesi", "mothersname",
                                       "mothername", "numelemamei",    "geburtsnamedermutter"};
// This concept stands before the city because "Geburts-Ort" also has the word "ort". Phrases with
// "of" or "de" inside are found in the second lookup of field_key, the one that keeps the noise
// words.
constexpr std::string_view birth_place[] = {
    "szuletesihely", "szulhely",        "birthplace",        "placeofbirth",   "loculnasterii",
    "geburtsort",    "lieudenaissance", "lugardenacimiento", "miestonarodenia"};
// These are found for other people as well, but then field_key does not use them:
// "Spouse_BirthDate" gets the key "spouse birth date", apart from the user's own.
constexpr std::string_view birth_date[] = {
    "szuletesiido", "szulido",      "szuletesidatum",  "birthdate",         "dateofbirth",
    "datanasterii", "geburtsdatum", "datedenaissance", "fechadenacimiento", "datumnarodenia"};
// A word of its own, since "adobe" has these letters too.
constexpr std::string_view birth_date_whole[] = {"dob"};
// A zip code must be recognised as a concept. Without one, the word "code" would mark its field
// for secret short numbers, and remember would drop a value of four digits such as 1234.
constexpr std::string_view zip[] = {"zip",          "zipcode",   "postcode",     "postalcode",
                                    "iranyitoszam", "codpostal", "postleitzahl", "codepostal",
                                    "codigopostal", "psc"};
// Abbreviations that have to stand alone; "PLZ/Ort" is cut at the slash and gives the zip, which
// comes before the city.
constexpr std::string_view zip_whole[] = {"irsz", "plz", "cp"};
// "orasul" is listed beside "oras" because four letters are not looked for inside a longer word.
// "localitate" is long enough to be found in other forms of the word.
constexpr std::string_view city[] = {"city",       "town",  "varos",  "telepules",   "helyseg",
                                     "localitate", "oras",  "orasul", "localitatea", "ville",
                                     "ciudad",     "mesto", "obec",   "wohnort"};
// "ort" is also in "report" and "airport". For the same reason it does not find "wohnort", which
// has an entry above.
constexpr std::string_view city_whole[] = {"ort"};
// The company comes before the name, or "Company name" would be taken for the name of a person by
// its second word. "cegnev" is found in "Cég neve" too, as the joined words are "cegneve".
constexpr std::string_view company[] = {"company",    "cegnev",     "companyname",  "firma",
                                        "firmenname", "societate",  "organization", "organisation",
                                        "employer",   "munkaltato", "entreprise",   "empresa",
                                        "spolocnost"};
// Catches the word where no longer phrase applies, as in "Cég címe", which so counts as the
// company and not as the address that "cime" would give.
constexpr std::string_view company_whole[] = {"ceg"};
// "strasse" also finds "Straße", because folding turns ß into "ss". "lakcim" has six letters, just
// enough to be found inside longer words.
constexpr std::string_view address[] = {
    "address", "lakcim",    "lakcime", "postacim",  "street",   "utca",      "adresa",
    "adresse", "direccion", "strasse", "anschrift", "domicile", "domiciliu", "ulica"};
// "cim" is in "decimal", so it counts only as a word. In "EmailCim" it is one, but the email
// concept has been tried before.
constexpr std::string_view address_whole[] = {"cim", "cime"};
// "FirstName" and "first_name" both become "firstname" when joined. This concept has to come
// before the plain name, which would fit the second word alone.
constexpr std::string_view first_name[] = {"firstname", "givenname", "keresztnev", "utonev",
                                           "prenume",   "vorname",   "prenom",     "krstnemeno"};
// A field called just "Meno" gets the key "first-name"; the plain name does not list that word.
constexpr std::string_view first_name_whole[] = {"meno"};
// "Last name" also has the word "name", so this concept too must be tried before the plain one.
// "apellido" is found inside "apellidos" by its length.
constexpr std::string_view last_name[] = {"lastname",  "surname",    "familyname",   "vezeteknev",
                                          "csaladnev", "csaladinev", "nachname",     "apellido",
                                          "apellidos", "priezvisko", "numedefamilie"};
// The last concept, since its short words also appear in the names of more exact ones. "name" has
// four letters and is not looked for inside a word: "username" in one piece finds no concept and
// is itself the key.
constexpr std::string_view name[] = {"name",
                                     "fullname",
                                     "nev",
                                     "neve",
                                     "nevem",
                                     "teljesnev",
                                     "numeprenume",
                                     "nombrecompleto",
                                     "nombre",
                                     "nume",
                                     "numele",
                                     "nom",
                                     "vollstandigername",
                                     "menoapriezvisko"};

}  // namespace words

/// The first that fits counts.
constexpr Concept concepts[] = {
    {"email", words::email},
    {"phone", words::phone, words::phone_whole},
    {"tax", words::tax, words::tax_whole},
    {"taj", words::taj, words::taj_whole},
    {"personal-id", words::personal_id, words::personal_id_whole},
    {"mother", words::mother},
    {"birth-place", words::birth_place},
    {"birth-date", words::birth_date, words::birth_date_whole},
    {"zip", words::zip, words::zip_whole},
    {"city", words::city, words::city_whole},
    {"company", words::company, words::company_whole},
    {"address", words::address, words::address_whole},
    {"first-name", words::first_name, words::first_name_whole},
    {"last-name", words::last_name},
    {"name", words::name},
};

/// What says nothing about a field.
constexpr std::string_view noise_words[] = {"topmostsubform",
                                            "subform",
                                            "page",
                                            "form",
                                            "field",
                                            "fields",
                                            "mezo",
                                            "text",
                                            "txt",
                                            "textfield",
                                            "fill",
                                            "input",
                                            "untitled",
                                            "row",
                                            "col",
                                            "f",
                                            "p",
                                            "c",
                                            "t",
                                            "of",
                                            "the",
                                            "a",
                                            "az",
                                            "es",
                                            "and",
                                            "und",
                                            "si",
                                            "de",
                                            "la",
                                            "le"};

/// The field is about somebody else.
constexpr std::string_view other_person_words[] = {"apa",         "apja",          "apjanak",
                                                   "anya",        "anyja",         "anyjanak",
                                                   "gyermek",     "gyermeke",      "gyerek",
                                                   "gyereke",     "hazastars",     "hazastarsa",
                                                   "ferj",        "ferje",         "feleseg",
                                                   "felesege",    "testver",       "testvere",
                                                   "szulo",       "szuloje",       "kapcsolattarto",
                                                   "ertesitendo", "gondviselo",    "meghatalmazott",
                                                   "tanu",        "father",        "mother",
                                                   "parent",      "parents",       "child",
                                                   "children",    "son",           "daughter",
                                                   "spouse",      "husband",       "wife",
                                                   "partner",     "emergency",     "contact",
                                                   "guardian",    "witness",       "sibling",
                                                   "beneficiary", "kin",           "vater",
                                                   "mutter",      "eltern",        "kinder",
                                                   "kindes",      "ehepartner",    "ehegatte",
                                                   "ehefrau",     "ehemann",       "notfall",
                                                   "kontakt",     "kontaktperson", "vormund",
                                                   "zeuge",       "geschwister",   "pere",
                                                   "mere",        "enfant",        "conjoint",
                                                   "epoux",       "epouse",        "urgence",
                                                   "tuteur",      "temoin",        "padre",
                                                   "madre",       "hijo",          "hija",
                                                   "conyuge",     "esposo",        "esposa",
                                                   "emergencia",  "contacto",      "tutor",
                                                   "testigo",     "otec",          "otca",
                                                   "matka",       "matky",         "dieta",
                                                   "dietata",     "manzel",        "manzelka",
                                                   "manzela",     "surodenec",     "zakonny",
                                                   "zastupca",    "svedok",        "rodic",
                                                   "tata",        "tatal",         "tatalui",
                                                   "mama",        "mamei",         "copil",
                                                   "copilul",     "copilului",     "sot",
                                                   "sotul",       "sotului",       "sotie",
                                                   "sotia",       "sotiei",        "urgenta",
                                                   "tutore",      "martor",        "parinte"};

/// Cards that are no bank cards.
constexpr std::string_view id_card_phrases[] = {"idcard",
                                                "identitycard",
                                                "cartedidentite",
                                                "cartedeidentitate",
                                                "tarjetadeidentidad",
                                                "szemelyikartya",
                                                "lakcimkartya",
                                                "tajkartya",
                                                "biztositasikartya",
                                                "healthcard",
                                                "insurancecard",
                                                "socialsecuritycard"};

/// A name with one of these anywhere is a secret.
constexpr std::string_view secret_fragments[] = {
    "password",   "passwort",   "passwd",      "kennwort",   "jelszo",  "parola",
    "heslo",      "motdepasse", "contrasena",  "pinkod",     "pincode", "pinszam",
    "pinnummer",  "pinnumber",  "cvv",         "cvc",        "csc",     "cvn",
    "szamlaszam", "bankszamla", "account",     "iban",       "bank",    "swift",
    "routing",    "sortcode",   "kartya",      "karte",      "card",    "carte",
    "tarjeta",    "karta",      "expiry",      "expiration", "lejarat", "ablaufdatum",
    "gultigbis",  "caducidad",  "vencimiento", "expirare",   "konto",   "compte",
    "cuenta"};

/// The same, as whole words.
constexpr std::string_view secret_words[] = {"pin",      "nip",  "bic",  "cont",  "contul",
                                             "contului", "ucet", "uctu", "uctom", "cislouctu"};

/// Short numbers in such fields are secrets.
constexpr std::string_view code_words[] = {"code",
                                           "kod",
                                           "cod",
                                           "codigo",
                                           "security",
                                           "sicherheit",
                                           "sicherheitscode",
                                           "securite",
                                           "seguridad",
                                           "biztonsagi",
                                           "bezpecnostny",
                                           "securitate",
                                           "verification",
                                           "ellenorzo",
                                           "prufnummer",
                                           "kontrolny"};

}  // namespace pdf_editor::forms::history
