// Numbers, lists and chance as expressions see them; runs in the sandbox.
export default () => {
  const { abs, atan2, cos, floor, hypot, imul, log, max, min, PI, sqrt } = Math
  const isList = Array.isArray
  const GOLDEN = 0x9e3779b1
  /** Half the width of a normal distribution that 90 % of its numbers lie in. */
  const NINETY_PERCENT = 1.6449

  /** A property that was read is an object around its number. */
  const plain = (value) =>
    typeof value === 'object' && value !== null && !isList(value) ? value.valueOf() : value

  const numberOf = (value, what) => {
    const number = plain(value)
    if (typeof number !== 'number') throw new Error(`${what} must be a number`)
    return number
  }

  const entryOf = (value, index) => (isList(value) ? (value[index] ?? 0) : value)

  /** Element by element where one of them is a list; missing elements are 0. */
  const each = (first, second, apply) => {
    const a = plain(first)
    const b = plain(second)
    if (!isList(a) && !isList(b)) return apply(a, b)
    const length = max(isList(a) ? a.length : 0, isList(b) ? b.length : 0)
    const list = []
    for (let index = 0; index < length; index++) list.push(apply(entryOf(a, index), entryOf(b, index)))
    return list
  }

  const sum = (a, b) => a + b
  const add = (a, b) => (typeof a === 'string' || typeof b === 'string' ? a + b : each(a, b, sum))
  const sub = (a, b) => each(a, b, (x, y) => x - y)
  const mul = (a, b) => each(a, b, (x, y) => x * y)
  const div = (a, b) => each(a, b, (x, y) => x / y)
  const neg = (a) => each(a, 0, (x) => -x)

  const length = (a, b) => {
    const way = b === undefined ? plain(a) : sub(a, b)
    return isList(way) ? hypot(...way) : abs(way)
  }
  const lerp = (from, to, amount) => {
    const share = numberOf(amount, 'The lerp amount')
    return each(from, to, (a, b) => a + (b - a) * share)
  }
  const normalize = (vector) => {
    const size = length(vector)
    return size === 0 ? mul(vector, 0) : div(vector, size)
  }
  const dot = (a, b) => {
    let total = 0
    for (let index = 0; index < min(a.length, b.length); index++) total += a[index] * b[index]
    return total
  }
  const cross = (a, b) => {
    const [ax, ay, az = 0] = a
    const [bx, by, bz = 0] = b
    if (a.length <= 2 && b.length <= 2) return ax * by - ay * bx
    return [ay * bz - az * by, az * bx - ax * bz, ax * by - ay * bx]
  }

  /** Takes (t, from, to) from 0 to 1, or (t, tMin, tMax, from, to). */
  const interpolation = (shape) => (t, low, high, from, to) => {
    const time = numberOf(t, 'The time')
    const isShort = from === undefined && to === undefined
    const start = isShort ? 0 : numberOf(low, 'The start time')
    const end = isShort ? 1 : numberOf(high, 'The end time')
    const amount = start === end ? Number(time >= end) : (time - start) / (end - start)
    return lerp(isShort ? low : from, isShort ? high : to, shape(min(1, max(0, amount))))
  }

  /** The finaliser of MurmurHash3, from −1 to 1. */
  const latticeValue = (seed, index) => {
    let hash = seed ^ imul(index, GOLDEN)
    hash = imul(hash ^ (hash >>> 16), 0x85ebca6b)
    hash = imul(hash ^ (hash >>> 13), 0xc2b2ae35)
    return ((hash ^ (hash >>> 16)) >>> 0) / 2 ** 31 - 1
  }

  /** Numbers in the forms (), (high) and (low, high), from a source between 0 and 1. */
  const between = (pick) => (first, second) => {
    if (first === undefined) return pick(0, 1)
    return second === undefined ? each(0, first, pick) : each(first, second, pick)
  }

  /** The place of the key nearest in time, the earlier one of two. */
  const nearestOf = (keys, time) => {
    let nearest = 0
    keys.forEach((key, at) => {
      if (abs(key.time - time) < abs(keys[nearest].time - time)) nearest = at
    })
    return nearest
  }

  return {
    GOLDEN,
    nearestOf,
    isList,
    plain,
    numberOf,
    each,
    neg,
    valueNoise(seed, time) {
      const index = floor(time)
      const share = time - index
      return lerp(
        latticeValue(seed, index),
        latticeValue(seed, index + 1),
        share ** 3 * (share * (share * 6 - 15) + 10),
      )
    },
    uniform: (draw) => between((low, high) => low + (high - low) * draw()),
    gaussian: (draw) =>
      between((low, high) => {
        const spread = sqrt(-2 * log(1 - draw())) * cos(2 * PI * draw())
        return (low + high) / 2 + (spread * (high - low)) / (2 * NINETY_PERCENT)
      }),
    /** The angle of a way on the canvas. */
    angleTo: (from, to) => (atan2(to[1] - from[1], to[0] - from[0]) * 180) / PI,
    functions: {
      add,
      sub,
      mul,
      div,
      length,
      lerp,
      normalize,
      dot,
      cross,
      clamp: (value, low, high) => each(each(value, low, max), high, min),
      linear: interpolation((u) => u),
      ease: interpolation((u) => u * u * (3 - 2 * u)),
      easeIn: interpolation((u) => u * u),
      easeOut: interpolation((u) => u * (2 - u)),
      degreesToRadians: (degrees) => (numberOf(degrees, 'The angle') * PI) / 180,
      radiansToDegrees: (radians) => (numberOf(radians, 'The angle') * 180) / PI,
    },
  }
}
