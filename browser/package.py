#!/usr/bin/env python3
"""package.py PACKAGE SITE RECORD: lays the package out for the web.

Art libraries are cut: a small file with their symbols, and one for each atlas (NAME.art.0 …). RECORD lists what a first start reads, in
its order, with the words "splash", "map" and "kitchen" behind each part: these come as one file each, all else by itself."""
import concurrent.futures, json, os, shutil, struct, subprocess, sys, zlib
package, site, record = sys.argv[1:]
top = os.path.join(site, 'package'); shutil.rmtree(top, ignore_errors=True)

def cut(b):
    out, at, o = bytearray(), [], 16
    def number():
        nonlocal o; v = struct.unpack_from('<I', b, o)[0]; o += 4; out.extend(struct.pack('<I', v)); return v
    def text():
        nonlocal o; n = number(); out.extend(b[o:o + n]); o += n
    for _ in range(number()):
        for _ in range(number()): text()
        text()
        for _ in range(number()):
            number(); number()
            n = struct.unpack_from('<I', b, o)[0]; o += 4
            at.append(b[o:o + n]); o += n; out.extend(struct.pack('<I', 0))
    assert o == len(b)
    return b[:12] + struct.pack('<I', zlib.crc32(bytes(out))) + bytes(out), at

# A PNG with a palette takes a third, where nobody can tell the difference (pngquant answers 98 or 99 when somebody could).
cache = os.path.expanduser('~/.cache/zestoria-web')
def smaller(b):
    kept = os.path.join(cache, '%08x%d' % (zlib.crc32(b), len(b)))
    if not os.path.exists(kept):
        os.makedirs(cache, exist_ok=True)
        made = subprocess.run(['pngquant', '--quality', '85-100', '--speed', '3', '-'], input=b, capture_output=True).stdout
        open(kept, 'wb').write(made if 0 < len(made) < len(b) else b)
    return open(kept, 'rb').read()

sizes = {}
def write(name, b):
    p = os.path.join(top, name); os.makedirs(os.path.dirname(p), exist_ok=True)
    open(p, 'wb').write(b); sizes[name] = len(b)
pictures = []
for folder, _, files in os.walk(package):
    for f in files:
        p = os.path.join(folder, f); name = os.path.relpath(p, package); b = open(p, 'rb').read()
        if f == 'compiled.txt': continue
        if f.endswith('.art') and f != 'load_screen.art':
            head, atlases = cut(b); write(name, head)
            for i, a in enumerate(atlases): write(f'{name}.{i}', a)
        elif f.endswith('.png'): pictures.append((name, b))
        else: write(name, b)
with concurrent.futures.ThreadPoolExecutor(3) as pool:
    for (name, _), b in zip(pictures, pool.map(lambda p: smaller(p[1]), pictures)): write(name, b)
packs, part, rest = [[], [], []], 0, []
for line in open(record):
    word = line.strip()
    if word in ('splash', 'map', 'kitchen'): part += 1
    elif part < 3:
        if word in sizes and word not in sum(packs, []): packs[part].append(word)
    else: rest.append(word)
packs[1] = [n for n in sorted(sizes) if '/img_friend' in n] + [n for n in packs[1] if '/img_friend' not in n]  # the game server answers with them at once
listed = [[n, sizes[n], i] for i, p in enumerate(packs) for n in p]
listed += [[n, s] for n, s in sorted(sizes.items()) if n not in sum(packs, [])]
names = ['start.pack', 'map.pack', 'kitchen.pack']
for p, n in zip(packs, names): open(os.path.join(site, n), 'wb').write(b''.join(open(os.path.join(top, f), 'rb').read() for f in p))
here = os.path.dirname(os.path.abspath(__file__))
with open(os.path.join(site, 'package.js'), 'w') as f:
    f.write('(function(){var packs=%s,files=%s;\n' % (json.dumps(names), json.dumps(listed, separators=(',', ':'))))
    f.write(open(os.path.join(here, 'package.js')).read().replace('var Package =', 'window.Package ='))
    f.write('Package.rest=%s;Package.program=%d;})();\n' % (json.dumps(rest), os.path.getsize(os.path.join(site, 'game.wasm'))))
for n in names + ['package.js']: print(n, os.path.getsize(os.path.join(site, n)))
