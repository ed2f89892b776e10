#!/usr/bin/python3
"""make_chat.py FILE: writes a tiny language model that gives the same answer to everything.

It has the file format, the marks between turns and the layers of a real one, but its layers add
nothing: each token leads to the one that follows it in the answer below. Needs Debian's
python3-numpy.
"""
import struct
import sys

import numpy as np

ANSWER = ("The library opened on 302 days this year [2] .\n- Most of the money went to the staff [4] .\n"
          "- Children read more than ever before [3, 99] .")
SIZE, LAYERS = 32, 1

pieces = [("<unk>", 2), ("<s>", 3), ("</s>", 3), ("<|im_start|>", 3), ("<|im_end|>", 3)]
pieces += [(f"<0x{byte:02X}>", 6) for byte in range(256)]
answer = []
for word in ANSWER.replace("\n- ", " \n-").replace(" [", " \u2581[").replace(" .", " .").split(" "):
    # Each place in the answer is a token of its own: a word that comes twice looks alike only.
    piece = word if word.startswith(("\u2581", "\n", ".")) or not answer else "\u2581" + word
    piece = piece.replace("\n-", "\n-\u2581")
    while any(piece == known for known, _ in pieces):
        piece += "\u200b"
    answer.append(len(pieces))
    pieces.append((piece, 1))
count = len(pieces)

rng = np.random.default_rng(1)
embedding = rng.choice([-1.0, 1.0], (count, SIZE)).astype(np.float16)
output = np.zeros((count, SIZE), np.float16)
newline, end = 5 + 0x0A, 4
for before, after in zip([newline, *answer], [*answer, end]):
    output[after] += embedding[before] * 2


def text(value):
    data = value.encode()
    return struct.pack("<Q", len(data)) + data


def entry(key, kind, value):
    return text(key) + struct.pack("<I", kind) + value


def array(kind, values):
    return struct.pack("<IQ", kind, len(values)) + b"".join(values)


U32, F32, BOOL, STRING, ARRAY, I32 = 4, 6, 7, 8, 9, 5
number = lambda value: struct.pack("<I", value)
facts = [
    entry("general.architecture", STRING, text("llama")),
    entry("llama.context_length", U32, number(32768)),
    entry("llama.embedding_length", U32, number(SIZE)),
    entry("llama.block_count", U32, number(LAYERS)),
    entry("llama.feed_forward_length", U32, number(SIZE)),
    entry("llama.attention.head_count", U32, number(1)),
    entry("llama.attention.layer_norm_rms_epsilon", F32, struct.pack("<f", 1e-5)),
    entry("tokenizer.ggml.model", STRING, text("llama")),
    entry("tokenizer.ggml.tokens", ARRAY, array(STRING, [text(piece) for piece, _ in pieces])),
    entry("tokenizer.ggml.scores", ARRAY, array(F32, [struct.pack("<f", 0)] * count)),
    entry("tokenizer.ggml.token_type", ARRAY, array(I32, [struct.pack("<i", kind) for _, kind in pieces])),
    entry("tokenizer.ggml.bos_token_id", U32, number(1)),
    entry("tokenizer.ggml.eos_token_id", U32, number(end)),
    entry("tokenizer.ggml.unknown_token_id", U32, number(0)),
    entry("tokenizer.ggml.add_bos_token", BOOL, b"\0"),
    entry("tokenizer.ggml.add_space_prefix", BOOL, b"\0"),
]
tensors = {"token_embd.weight": embedding, "output_norm.weight": np.ones(SIZE, np.float32),
           "output.weight": output}
for layer in range(LAYERS):
    for name in ("attn_norm", "ffn_norm"):
        tensors[f"blk.{layer}.{name}.weight"] = np.ones(SIZE, np.float32)
    for name in ("attn_q", "attn_k", "attn_v", "attn_output", "ffn_gate", "ffn_up", "ffn_down"):
        tensors[f"blk.{layer}.{name}.weight"] = np.zeros((SIZE, SIZE), np.float16)

head, body = b"", b""
for name, values in tensors.items():
    shape = values.shape[::-1]
    head += text(name) + struct.pack("<I", len(shape)) + b"".join(struct.pack("<Q", n) for n in shape)
    head += struct.pack("<IQ", 1 if values.dtype == np.float16 else 0, len(body))
    body += values.tobytes() + b"\0" * (-values.nbytes % 32)
start = struct.pack("<4sIQQ", b"GGUF", 3, len(tensors), len(facts)) + b"".join(facts) + head
with open(sys.argv[1], "wb") as file:
    file.write(start + b"\0" * (-len(start) % 32) + body)
