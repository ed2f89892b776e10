#!/usr/bin/python3
"""make_marian.py FOLDER PLAIN: writes a tiny translation model, English to German.

It has the files, inputs and outputs of a real one, but all it knows is a list of words; everything
else it spells letter by letter, as it stands. The encoder looks each token up in the list. The
decoder answers with the token at the place that the length of its own cache tells: a search that
mixes up its caches gives another text. PLAIN gets a decoder without a cache, which is told the whole
translation each time. Needs Debian's python3-onnx.
"""
import json
import pathlib
import string
import struct
import sys

import numpy as np
from onnx import TensorProto, checker, helper, numpy_helper, save

WORDS = """the der|The Die|a ein|A Ein|and und|is ist|are sind|in in|of von|for für|with mit|to zu|on auf
red rotes|house haus|hello hallo|Hello Hallo|world welt|open offen|year Jahr|years Jahre|page Seite
report Bericht|Annual Jährlicher|money Geld|where wohin|Where Wohin|went ging|income Einkommen
Income Einkommen|spending Ausgaben|Spending Ausgaben|library Bibliothek|books Bücher|staff Personal
grew wuchs|most meisten|first ersten|time Zeit|new neuen|not nicht|this dieses|This Dieses|was war
agreement Vertragsvereinbarung|between zwischen|The_tenant Der_Mieter|shall soll|rent Miete|pay zahlen
month Monat|landlord Vermieter|tenant Mieter|notice Kündigung|period Frist|contract Vertrag|day Tag""" \
    .replace("\n", "|").split("|")
PAIRS = [pair.split(" ") for pair in WORDS if "_" not in pair]
LETTERS = string.ascii_letters + string.digits + ".,;:!?()[]%&/-+'\"€$–’“”äöüÄÖÜßéèáíóőúűâîășț"

pieces = ["</s>", "<unk>"]
translation = {}
for english, german in PAIRS:
    for word in (english, german):
        if "\u2581" + word not in pieces:
            pieces.append("\u2581" + word)
    translation["\u2581" + english] = "\u2581" + german
pieces += ["\u2581", *LETTERS]
if len(pieces) % 2 == 0:
    pieces.append("\u2581\u2581")
pieces.append("<pad>")
V, HEADS, LAYERS = len(pieces), 2, 2
SIZE = V // HEADS

folder = pathlib.Path(sys.argv[1])
(folder / "vocab.json").write_text(json.dumps({p: i for i, p in enumerate(pieces)}, ensure_ascii=False))


def field(number, wire, body):
    return bytes([number << 3 | wire]) + (bytes([len(body)]) + body if wire == 2 else body)


spm = b""
for number, piece in enumerate(pieces[:-1]):
    kind = {0: 3, 1: 2}.get(number, 1)
    score = -1.0 if piece in translation else -8.0
    spm += field(1, 2, field(1, 2, piece.encode()) + field(2, 5, struct.pack("<f", score))
                 + field(3, 0, bytes([kind])))
(folder / "source.spm").write_bytes(spm)


def numbers(name, *values, kind=np.int64):
    return numpy_helper.from_array(np.array(values, kind), name)


def value(name, kind, shape):
    return helper.make_tensor_value_info(name, kind, shape)


FLOAT, INT = TensorProto.FLOAT, TensorProto.INT64
table = [pieces.index(translation.get(piece, piece)) for piece in pieces]
encoder = helper.make_graph(
    [helper.make_node("Gather", ["table", "input_ids"], ["tokens"]),
     helper.make_node("OneHot", ["tokens", "size", "off_on"], ["rows"]),
     helper.make_node("Cast", ["attention_mask"], ["mask"], to=FLOAT),
     helper.make_node("Unsqueeze", ["mask", "axis"], ["mask3"]),
     helper.make_node("Mul", ["rows", "mask3"], ["last_hidden_state"])],
    "encoder", [value("input_ids", INT, ["b", "n"]), value("attention_mask", INT, ["b", "n"])],
    [value("last_hidden_state", FLOAT, ["b", "n", V])],
    [numbers("table", *table), numbers("size", V), numbers("off_on", 0, 10, kind=np.float32),
     numbers("axis", 2)])

nodes = []
inputs = [value("input_ids", INT, ["b", 1]), value("encoder_attention_mask", INT, ["b", "n"]),
          value("encoder_hidden_states", FLOAT, ["b", "n", V]),
          value("use_cache_branch", TensorProto.BOOL, [1])]
outputs = [value("logits", FLOAT, ["b", 1, V])]


def node(kind, given, made, **options):
    nodes.append(helper.make_node(kind, given, made, **options))


def branch(source, made):
    return helper.make_graph([helper.make_node("Identity", [source], [made])], made, [],
                             [value(made, FLOAT, None)])


node("Reshape", ["encoder_hidden_states", "heads"], ["rows4"])
node("Transpose", ["rows4"], ["fresh"], perm=[0, 2, 1, 3])
node("Cast", ["input_ids"], ["id"], to=FLOAT)
node("Reshape", ["id", "one4"], ["id4"])
node("Expand", ["id4", "one_row"], ["new"])
node("Cast", ["use_cache_branch"], ["flag"], to=INT)
for layer in range(LAYERS):
    for part in ("decoder", "encoder"):
        for kind in ("key", "value"):
            past, present = f"past_key_values.{layer}.{part}.{kind}", f"present.{layer}.{part}.{kind}"
            length = "t" if part == "decoder" else "n2"
            inputs.append(value(past, FLOAT, ["b", HEADS, length, SIZE]))
            outputs.append(value(present, FLOAT, ["b", HEADS, "t1", SIZE]))
            if part == "encoder":
                node("If", ["use_cache_branch"], [present], then_branch=branch(past, present + "/a"),
                     else_branch=branch("fresh", present + "/b"))
                continue
            it = f"{layer}{kind}"
            node("Shape", [past], ["shape" + it])
            node("Gather", ["shape" + it, "two"], ["length" + it])
            node("Mul", ["length" + it, "flag"], ["used" + it])
            node("Slice", [past, "zero", "used" + it, "two"], ["old" + it])
            node("Concat", ["old" + it, "new"], [present], axis=2)
last = f"present.{LAYERS - 1}.encoder.key"
node("Shape", [last], ["last_shape"])
node("Gather", ["last_shape", "two"], ["last_length"])
node("Sub", ["last_length", "one"], ["most"])
node("Min", [f"used{LAYERS - 1}key", "most"], ["at"])
node("Gather", [last, "at"], ["picked"], axis=2)
node("Transpose", ["picked"], ["picked4"], perm=[0, 2, 1, 3])
node("Reshape", ["picked4", "row"], ["logits"])
decoder = helper.make_graph(
    nodes, "decoder", inputs, outputs,
    [numbers("heads", 0, 0, HEADS, SIZE), numbers("one4", -1, 1, 1, 1),
     numbers("one_row", 1, HEADS, 1, SIZE), numbers("zero", 0), numbers("one", 1), numbers("two", 2),
     numbers("row", 0, 1, V)])

plain = helper.make_graph(
    [helper.make_node("Shape", ["input_ids"], ["told"]),
     helper.make_node("Gather", ["told", "one"], ["length"]),
     helper.make_node("Range", ["zero", "length", "one"], ["places"]),
     helper.make_node("Shape", ["encoder_hidden_states"], ["sentence"]),
     helper.make_node("Gather", ["sentence", "one"], ["end"]),
     helper.make_node("Sub", ["end", "one"], ["most"]),
     helper.make_node("Min", ["places", "most"], ["at"]),
     helper.make_node("Gather", ["encoder_hidden_states", "at"], ["logits"], axis=1)],
    "decoder", [value("input_ids", INT, ["b", "t"]), *inputs[1:3]],
    [value("logits", FLOAT, ["b", "t", V])], [numbers("zero", 0), numbers("one", 1)])
plain.initializer[0].ClearField("dims")
plain.initializer[1].ClearField("dims")

for name, graph in (("encoder_model.onnx", encoder), ("decoder_model_merged.onnx", decoder),
                    (pathlib.Path(sys.argv[2]).resolve() / "decoder_model.onnx", plain)):
    model = helper.make_model(graph, opset_imports=[helper.make_opsetid("", 13)], producer_name="test")
    model.ir_version = 8
    checker.check_model(model)
    save(model, str(folder / name))
