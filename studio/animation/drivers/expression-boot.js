// Runs first in every sandbox. A number crosses from the host as it is, anything else as JSON, a failure after "!".
export default (natives, takesNumbers, prelude) => {
  const { parse, stringify } = JSON
  const world = globalThis

  const receive = (answer) => {
    if (typeof answer !== 'string') return answer
    if (answer[0] === '!') throw new Error(answer.slice(1))
    return parse(answer)
  }
  const host = {}
  for (const [name, native] of Object.entries(natives)) {
    host[name] = takesNumbers.includes(name)
      ? (...numbers) => receive(native(...numbers))
      : (...values) => receive(native(stringify(values)))
  }

  /** Mulberry32, as everywhere in the studio. */
  const seededRandom = (seed) => {
    let state = seed | 0
    return () => {
      state = (state + 0x6d2b79f5) | 0
      let mixed = Math.imul(state ^ (state >>> 15), state | 1)
      mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
      return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
    }
  }
  let random = seededRandom(0)
  Math.random = () => random()

  return {
    ...prelude?.(host, seededRandom),
    begin(inputs, seed) {
      Object.assign(world, parse(inputs))
      random = seededRandom(seed)
    },
  }
}
