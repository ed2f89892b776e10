#!/usr/bin/env python3
"""Texts of the program in seven languages: assets/texts/<language>.toml.

texts.py table FILE     writes the C++ tables; fails when a language lacks a text, a placeholder or
                        a plural form
texts.py check FOLDER.. fails when code there names a text or a placeholder that does not exist
texts.py list FOLDER..  lists what is missing in a language, and texts that no code names
"""
import os
import re
import sys
import tomllib

LANGUAGES = ["en", "de", "fr", "es", "hu", "sk", "ro"]
FORMS = {language: ["one", "other"] for language in LANGUAGES}
FORMS["sk"] = FORMS["ro"] = ["one", "few", "other"]
FOLDER = os.path.dirname(os.path.abspath(__file__))


def flatten(table, language, prefix=""):
    for name, value in table.items():
        if isinstance(value, dict) and "other" not in value:
            yield from flatten(value, language, f"{prefix}{name}.")
        else:
            yield prefix + name, value


def read(language):
    path = os.path.join(FOLDER, language + ".toml")
    try:
        with open(path, "rb") as file:
            texts = dict(flatten(tomllib.load(file), language))
    except (tomllib.TOMLDecodeError, UnicodeDecodeError) as error:
        sys.exit(f"{path}: {error}")

    def named(match):
        """{=menu.open} is what a menu or button says, without the dots of "Open…"."""
        text = texts.get(match[1])
        if not isinstance(text, str):
            sys.exit(f"{path}: there is no text {match[1]} to name")
        return text.rstrip("… ")

    return {key: re.sub(r"\{=([\w.]+)\}", named, text) if isinstance(text, str) else text
            for key, text in texts.items()}


def placeholders(text):
    forms = text.values() if isinstance(text, dict) else [text]
    return {name for form in forms for name in re.findall(r"\{(\w+)\}", str(form))}


def faults(texts):
    """What the languages lack, one line each."""
    for key in sorted(set().union(*texts.values())):
        sample = texts["en"].get(key)
        for language in LANGUAGES:
            where, text = f"{language}.toml: {key}", texts[language].get(key)
            if text is None:
                yield f"{where} is missing"
                continue
            forms = text if isinstance(text, dict) else {"": text}
            if not all(isinstance(form, str) and form for form in forms.values()):
                yield f"{where} is not a text"
            elif sample is not None and isinstance(text, dict) != isinstance(sample, dict):
                yield f"{where} has plural forms in one language and none in English, or reversed"
            elif isinstance(text, dict) and sorted(text) != sorted(FORMS[language]):
                yield f"{where} needs exactly the plural forms {', '.join(FORMS[language])}"
            elif sample is not None:
                # "One page was deleted" may leave out the number, and nothing else.
                wanted = placeholders(sample)
                for name, form in forms.items():
                    wrong = placeholders(form) ^ wanted
                    if name == "one":
                        wrong -= {"n"}
                    if wrong:
                        label = f" ({name})" if name else ""
                        yield (f"{where}{label} and the English text differ in "
                               + ", ".join("{%s}" % one for one in sorted(wrong)))


def key_hash(key):
    value = 0xCBF29CE484222325
    for byte in key.encode():
        value = (value ^ byte) * 0x100000001B3 % 2**64
    return value


def write_table(texts, path):
    """Every text has one entry, every counted text three: one, few, other."""
    keys = sorted(texts["en"])
    entries, count = {}, 0
    for key in keys:
        counted = isinstance(texts["en"][key], dict)
        entries[key] = (count, counted)
        count += 3 if counted else 1
    size = 1 << max(4, (2 * len(keys)).bit_length())
    slots = [None] * size
    for key in keys:
        place = key_hash(key) % size
        while slots[place]:
            if key_hash(slots[place]) == key_hash(key):
                sys.exit(f"rename {key}: it cannot be told from {slots[place]}")
            place = (place + 1) % size
        slots[place] = key

    out = ['// Made from assets/texts by texts.py.', '#include "foundation/text_tables.h"', "",
           "namespace foundation::text_tables {", "", f"const size_t slot_count = {size};",
           "const Slot slots[] = {"]
    for key in slots:
        out.append("    {0x%x, %d, %s}," % (
            (key_hash(key), entries[key][0], "true" if entries[key][1] else "false")
            if key else (0, 0, "false")))
    out += ["};", "", f"const size_t text_count = {count};"]
    blob, starts, offset = [], [], 0
    for language in LANGUAGES:
        for key in keys:
            text = texts[language][key]
            forms = [text] if isinstance(text, str) else [
                text["one"], text.get("few", text["other"]), text["other"]]
            for form in forms:
                starts.append(offset)
                offset += len(form.encode())
                # Octal escapes end after three digits, whatever follows.
                blob.append('    "' + "".join(
                    chr(byte) if 32 <= byte < 127 and byte not in b'"\\?' else "\\%03o" % byte
                    for byte in form.encode()) + '"')
    starts.append(offset)
    out.append("const uint32_t starts[] = {")
    out += ["    " + ", ".join(map(str, starts[at:at + 16])) + "," for at in range(0, len(starts), 16)]
    out += ["};", "const char all_texts[] ="] + (blob or ['    ""'])
    out[-1] += ";"
    out += ["", "}  // namespace foundation::text_tables", ""]
    with open(path, "w") as file:
        file.write("\n".join(out))


def given_names(code, position):
    """The placeholders that a call of tr fills: ..., {{"name", value}, {"path", value}})."""
    names, parens, braces = set(), 1, 0
    for token in re.compile(r'"(?:[^"\\]|\\.)*"|\'(?:[^\'\\]|\\.)*\'|[(){}]').finditer(code, position):
        mark = token[0]
        if mark[0] == '"':
            if parens == 1 and braces == 2 and code[:token.start()].rstrip().endswith("{"):
                names.add(mark[1:-1])
        parens += (mark == "(") - (mark == ")")
        braces += (mark == "{") - (mark == "}")
        if parens == 0:
            break
    return names


def uses(folders):
    """(place, function, key, names of the placeholders that are filled)"""
    call = re.compile(r'\b(tr|tr_count)\(\s*"([^"]*)"(?!_)|"([^"]+)"_text\b')
    for folder in folders:
        for root, _, files in os.walk(folder):
            for name in files:
                if not name.endswith((".cpp", ".h")):
                    continue
                path = os.path.join(root, name)
                with open(path, encoding="utf-8") as file:
                    code = re.sub(r"(?m)^[ \t]*//.*$", "", file.read())
                for match in call.finditer(code):
                    place = f"{path}:{code.count(chr(10), 0, match.start()) + 1}"
                    if match[1]:
                        yield place, match[1], match[2], given_names(code, match.end())
                    else:
                        yield place, "", match[3], set()


def wrong_uses(texts, folders):
    for place, function, key, names in uses(folders):
        text = texts["en"].get(key)
        if text is None:
            yield f"{place}: there is no text {key}; add it to all files in assets/texts"
        elif function:
            counted = isinstance(text, dict)
            if counted != (function == "tr_count"):
                yield f"{place}: {key} needs {'tr_count' if counted else 'tr'}"
            wrong = names ^ (placeholders(text) - ({"n"} if counted else set()))
            if wrong:
                yield (f"{place}: {key} and this call differ in "
                       + ", ".join("{%s}" % name for name in sorted(wrong)))


def main():
    if len(sys.argv) < 3 or sys.argv[1] not in ("table", "check", "list"):
        sys.exit(__doc__)
    command, arguments = sys.argv[1], sys.argv[2:]
    texts = {language: read(language) for language in LANGUAGES}
    if command == "list":
        used = {key for _, _, key, _ in uses(arguments)}
        lines = [*faults(texts), *(f"{key} is not used" for key in sorted(set(texts["en"]) - used))]
        print("\n".join(lines) or "Nothing is missing, and every text is used.")
        return
    wrong = list(faults(texts) if command == "table" else wrong_uses(texts, arguments))
    if wrong:
        sys.exit("\n".join(wrong))
    if command == "table":
        write_table(texts, arguments[0])


main()
