// Unpacks LZMA while it comes: the program takes a quarter less than with gzip, and every new player waits for it. `size` is that of all
// that comes out. The input has no header, and its letters depend on three bits of the last one (tools/site_maker). `take` gives what a
// part adds.
function lzmaUnpacker(size) {
  const output = new Uint8Array(size);
  let done = 0;

  // The input tells bits, some by less than one of its own: each kind has its chance of being 0, in 2048ths, which follows what has come.
  const isMatch = 0, isOld = 12, isSecond = 24, isThird = 36, isFourth = 48, isLong = 60, slots = 72, middle = 328, low = 456,
        newLength = 472, oldLength = 772, letters = 1072, kinds = letters + 8 * 768;
  const chances = new Uint16Array(kinds).fill(1024), coder = new Uint32Array([-1, 0]);  // a range, and where in it the input lies
  let input = new Uint8Array(), at = 0, begun = false;
  function widen() {  // the range, with one more byte of the input, when it has become small
    if (coder[0] >= 1 << 24) return;
    coder[0] <<= 8;
    coder[1] = coder[1] << 8 | input[at++];
  }
  function bit(kind) {
    const chance = chances[kind], border = Math.imul(coder[0] >>> 11, chance) >>> 0, is = coder[1] < border ? 0 : 1;
    coder[0] = is ? coder[0] - border : border;
    if (is) coder[1] -= border;
    chances[kind] = is ? chance - (chance >> 5) : chance + (2048 - chance >> 5);
    widen();
    return is;
  }
  function number(kind, bits) {  // the highest bit comes first
    let known = 1;
    while (known < 1 << bits) known = known << 1 | bit(kind + known);
    return known - (1 << bits);
  }
  function backwards(kind, bits) {  // the lowest bit comes first
    let known = 1, result = 0;
    for (let i = 0; i < bits; ++i) {
      const is = bit(kind + known);
      known = known << 1 | is;
      result |= is << i;
    }
    return result;
  }

  let state = 0;                         // what came last: below 7 a letter, else a match, which repeats what came before
  const distances = new Uint32Array(4);  // of the last matches, each less by one
  const putFirst = (distance, place) => {  // it stood at this place, or is new
    distances.copyWithin(1, 0, place);
    distances[0] = distance;
  };
  function letter() {
    const kind = letters + 768 * (done ? output[done - 1] >> 5 : 0);
    let known = 1;
    // After a match it is hardly the one that follows there.
    for (let other = state < 7 ? 0 : output[done - distances[0] - 1] << 1 | 512; other && known < 256; other <<= 1) {
      const expected = other >> 8 & 1, is = bit(kind + 256 + 256 * expected + known);
      known = known << 1 | is;
      if (is !== expected) break;
    }
    while (known < 256) known = known << 1 | bit(kind + known);
    output[done++] = known;
    state = state < 4 ? 0 : state < 10 ? state - 3 : state - 6;
  }
  const lengthOf = kind => bit(kind) ? bit(kind + 1) ? 18 + number(kind + 18, 8) : 10 + number(kind + 10, 3) : 2 + number(kind + 2, 3);
  function distanceFor(length) {
    const slot = number(slots + 64 * Math.min(length - 2, 3), 6), bits = (slot >> 1) - 1, least = (2 | slot & 1) << bits;
    if (slot < 4) return slot;
    if (slot < 14) return least + backwards(middle + least - slot, bits);
    let high = 0;  // its bits are as often 0 as 1
    for (let i = 4; i < bits; ++i) {
      coder[0] >>>= 1;
      const is = coder[1] < coder[0] ? 0 : 1;
      if (is) coder[1] -= coder[0];
      high = high << 1 | is;
      widen();
    }
    return least + (high << 4) + backwards(low, 4);
  }
  function match() {
    const again = state < 7 ? 0 : 1;
    let length = 1;
    if (!bit(isOld + state)) {
      length = lengthOf(newLength);
      putFirst(distanceFor(length), 3);
      state = again ? 10 : 7;
    } else {
      const which = bit(isSecond + state) ? bit(isThird + state) ? 2 + bit(isFourth + state) : 1 : 0;
      const isOne = !which && !bit(isLong + state);
      putFirst(distances[which], which);
      if (!isOne) length = lengthOf(oldLength);
      state = again ? 11 : isOne ? 9 : 8;
    }
    for (let from = done - distances[0] - 1; length > 0; --length) output[done++] = output[from++];
  }

  return {
    output,
    take(part, isLast) {
      const rest = input.subarray(at), from = done, mostForOne = 32;  // bytes
      input = new Uint8Array(rest.length + part.length + (isLast ? mostForOne : 0));
      input.set(rest);
      input.set(part, rest.length);
      at = 0;
      if (!begun && input.length >= mostForOne) {
        begun = true;
        for (at = 1; at < 5; ++at) coder[1] = coder[1] << 8 | input[at];
      }
      while (at <= input.length - mostForOne && done < size) bit(isMatch + state) ? match() : letter();
      return output.subarray(from, done);
    },
  };
}
