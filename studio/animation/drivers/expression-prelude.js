// The language of expressions; runs in the sandbox, once before all of them. Times are seconds.
export default (host, seededRandom, maths, makeLayers) => {
  const { floor, imul, max, min, round } = Math
  const { GOLDEN, isList, plain, numberOf, functions, valueNoise } = maths
  const { add, sub, mul, div, length } = functions
  const compile = Function
  const NOISE_SALT = 0x5bd1e995
  const MOST_OCTAVES = 10
  const VELOCITY_STEP = 0.001
  // A layer arrives as list × 65536 + index: 131075 is index 3 in list 2.
  const SCOPE = 65536
  const MOST_LAYER_LISTS = 8
  const LOOPS = ['cycle', 'pingpong', 'offset', 'continue']
  /** What stands for itself on the own layer. */
  const OF_OWN_LAYER = [
    ...['inPoint', 'outPoint', 'startTime', 'width', 'height', 'name', 'hasParent', 'parent', 'transform'],
    ...['marker', 'text', 'effect', 'position', 'scale', 'rotation', 'opacity', 'anchorPoint'],
    ...[
      'xRotation',
      'yRotation',
      'zRotation',
      'orientation',
      'pointOfInterest',
      'cameraOption',
      'lightOption',
    ],
    ...['toComp', 'fromComp', 'toWorld', 'fromWorld', 'toCompVec'],
  ]

  const slots = new Map()
  /** One a depth: a property that an expression reads may have an expression as well. */
  const jobs = []
  let depth = 0
  let rate = 30
  let lastY = Number.NaN
  /** What was found of the layers, by the host's key for their list. */
  let findsByList = new Map()

  const job = () => {
    if (depth === 0) throw new Error('This runs only inside an expression')
    return jobs[depth - 1]
  }
  const layers = makeLayers(host, maths, job)

  // List 0 gets fresh finds on each run and is not kept. A ninth list empties the whole store; a
  // running job keeps the finds it holds in `shared`.
  const findsOf = (list) => {
    const known = findsByList.get(list)
    if (known) return known
    const finds = { layers: new Map(), composition: null }
    if (list === 0) return finds
    if (findsByList.size === MOST_LAYER_LISTS) findsByList = new Map()
    findsByList.set(list, finds)
    return finds
  }

  // Puts a fresh job at the current depth and runs the compiled body on it. An expression started
  // meanwhile gets the next depth and so leaves this job alone.
  const runSlot = (slot, frame, seed, layer, value, text) => {
    const index = layer % SCOPE
    jobs[depth] = {
      frame,
      time: frame / rate,
      fps: rate,
      value,
      index,
      seed: seed >>> 0,
      offset: 0,
      isTimeless: false,
      random: null,
      isPosterized: false,
      postValue: null,
      keys: null,
      shared: findsOf((layer - index) / SCOPE),
      others: [],
      named: new Map(),
      textIndex: 0,
      textTotal: 0,
      selectorValue: 0,
      ...text,
    }
    depth++
    // The depth must fall even when the body throws, or `job()` would go on answering the job that
    // failed.
    try {
      return slots.get(slot)()
    } finally {
      depth--
    }
  }

  // The generator is made at the first draw of a run from seed, offset and frame, so the same
  // frame starts from the same seed again. Frames are rounded first: 12 and 12.4 share one.
  const draw = () => {
    const own = job()
    const frame = own.isTimeless ? 0 : imul(round(own.frame), GOLDEN)
    own.random ??= seededRandom(own.seed ^ own.offset ^ frame)
    return own.random()
  }
  const plainRandom = Math.random
  // Has to be replaced before `freezeBuiltIns` closes `Math`. Outside an expression there is no
  // job to draw from.
  Math.random = () => (depth === 0 ? plainRandom() : draw())

  const textHash = (text) => {
    let hash = 0x811c9dc5
    for (let at = 0; at < text.length; at++) hash = imul(hash ^ text.charCodeAt(at), 0x01000193)
    return hash
  }

  const moveTo = (time, frame) => {
    Object.assign(job(), { time, frame, random: null })
  }

  const valueNow = () => {
    const own = job()
    // After `posterizeTime` the value is that of the held time, asked of the host once and kept.
    // Lists leave as copies, so that `value[0] = 5` in an expression does not reach the stored
    // one.
    if (own.isPosterized) own.postValue ??= host.self(own.time)
    const value = own.isPosterized ? own.postValue : own.value
    return isList(value) ? [...value] : value
  }

  const keysOf = () => {
    const own = job()
    // Asked of the host once a run. `[2, 10, 20]` becomes time 2 with value [10, 20]; `[2, 10]`
    // keeps the plain number 10.
    own.keys ??= host.keys().map(([time, x, y]) => ({ time, value: y === undefined ? x : [x, y] }))
    return own.keys
  }
  const keyAt = (at) => {
    const { time, value } = keysOf()[at]
    return { index: at + 1, time, value: isList(value) ? [...value] : value }
  }

  /** Into a key from behind, so that the last one moves as it arrives. */
  const velocityAt = (time) => {
    const last = keysOf().at(-1)
    const from = last && time >= last.time ? time - VELOCITY_STEP : time
    const [start, end] = host.selfMany([from, from + VELOCITY_STEP])
    return div(sub(end, start), VELOCITY_STEP)
  }

  const loop = (name, isIn, start, end) => {
    const type = name ?? 'cycle'
    if (!LOOPS.includes(type)) throw new Error(`Unknown loop type "${type}"`)
    const { time } = job()
    const span = end - start
    // On the side of the edge that is not looped, and where there is no span to repeat, the
    // current value stands. Loops over fewer than two keys come here as 0 to 0, after their type
    // was checked.
    if (!(span > 0) || (isIn ? time >= start : time <= end)) return valueNow()
    if (type === 'continue') {
      const edge = isIn ? start : end
      return add(host.self(edge), mul(velocityAt(edge), time - edge))
    }
    // A span from 1 to 3 and time 3.5 give 1 cycle and 0.5 into it: `cycle` reads 1.5, `pingpong`
    // runs odd cycles backwards and reads 2.5, `offset` adds the gain of one cycle. Before the
    // start `floor` makes `cycles` negative, so `into` still counts up from 0.
    const cycles = floor((time - start) / span)
    const into = time - start - cycles * span
    if (type === 'pingpong') return host.self(cycles % 2 === 0 ? start + into : end - into)
    if (type === 'cycle') return host.self(start + into)
    const [value, last, first] = host.selfMany([start + into, end, start])
    return add(value, mul(sub(last, first), cycles))
  }
  /** Over the keys between the near edge and so many intervals away from it; all without a number. */
  const loopKeys = (isIn) => (type, numKeyframes) => {
    const keys = keysOf()
    const intervals = floor(numberOf(numKeyframes ?? 0, 'numKeyframes'))
    // Two intervals need three keys: of 5 keys, `loopOut('cycle', 2)` repeats from the third to
    // the fifth.
    const used = intervals > 0 ? min(keys.length, intervals + 1) : keys.length
    if (used < 2) return loop(type, isIn, 0, 0)
    const first = isIn ? 0 : keys.length - used
    return loop(type, isIn, keys[first].time, keys[first + used - 1].time)
  }
  const loopDuration = (isIn) => (type, duration) => {
    const keys = keysOf()
    const seconds = numberOf(duration ?? 0, 'The duration')
    if (keys.length < 2) return loop(type, isIn, 0, 0)
    const first = keys[0].time
    const last = keys.at(-1).time
    // Without a positive duration the span reaches from the first key to the out point of the
    // layer; for a loop out, from the in point to the last key.
    if (isIn) return loop(type, isIn, first, seconds > 0 ? first + seconds : layers.ownLayer().outPoint)
    return loop(type, isIn, seconds > 0 ? last - seconds : layers.ownLayer().inPoint, last)
  }

  const property = {
    key(number) {
      const at = round(numberOf(number, 'The key index'))
      const count = keysOf().length
      if (at >= 1 && at <= count) return keyAt(at - 1)
      throw new Error(`key(${at}) is out of range: this property has ${count} keyframes`)
    },
    nearestKey(time) {
      const keys = keysOf()
      if (keys.length === 0) throw new Error('This property has no keyframes')
      return keyAt(maths.nearestOf(keys, numberOf(time, 'The time')))
    },
    valueAtTime: (time) => host.self(numberOf(time, 'The time')),
    velocityAtTime: (time) => velocityAt(numberOf(time, 'The time')),
    speedAtTime: (time) => length(velocityAt(numberOf(time, 'The time'))),
    loopIn: loopKeys(true),
    loopOut: loopKeys(false),
    loopInDuration: loopDuration(true),
    loopOutDuration: loopDuration(false),
    wiggle(frequency, amplitude, octaves = 1, multiplier = 0.5, time = job().time) {
      const rounds = min(MOST_OCTAVES, max(1, round(numberOf(octaves, 'Octaves'))))
      const fade = numberOf(multiplier, 'The amplitude multiplier')
      const at = numberOf(time, 'The time')
      const { seed } = job()
      const offsetOf = (component) => {
        let offset = 0
        let speed = numberOf(frequency, 'The frequency')
        let size = numberOf(amplitude, 'The amplitude')
        // Each octave doubles the speed and multiplies the size by `multiplier`: amplitude 10 with
        // 3 octaves at 0.5 adds noise of 10, 5 and 2.5, so 17.5 at the most. A seed for each
        // component and octave lets x and y move apart.
        for (let octave = 0; octave < rounds; octave++) {
          const octaveSeed = (seed + (component + 1) * 7919 + octave * 104729) >>> 0
          offset += size * valueNoise(octaveSeed, at * speed)
          size *= fade
          speed *= 2
        }
        return offset
      }
      // `time` shifts the noise only; the value it is added to stays the current one.
      const value = valueNow()
      return isList(value) ? value.map((part, component) => part + offsetOf(component)) : value + offsetOf(0)
    },
    smooth(width = 0.2, samples = 5, time = job().time) {
      const span = numberOf(width, 'The width')
      const count = max(1, round(numberOf(samples, 'Samples')))
      const at = numberOf(time, 'The time')
      // A single sample would divide by `count - 1`, which is 0. Five samples of width 0.2 around
      // 1 s lie at 0.9, 0.95, 1, 1.05 and 1.1, and count equally.
      if (count === 1) return host.self(at)
      const times = Array.from(
        { length: count },
        (_, sample) => at - span / 2 + (span * sample) / (count - 1),
      )
      return div(host.selfMany(times).reduce(add), count)
    },
  }
  const propertyValues = {
    value: valueNow,
    velocity: () => velocityAt(job().time),
    speed: () => length(velocityAt(job().time)),
    numKeys: () => keysOf().length,
  }

  const vocabulary = {
    ...functions,
    ...property,
    $add: add,
    $sub: sub,
    $mul: mul,
    $div: div,
    $neg: maths.neg,
    /** `target[key] += …` with target and key worked out once. */
    $update(target, key, apply, operand) {
      // The old value is read before `operand` runs, the order that `+=` has in JavaScript.
      target[key] = apply(target[key], operand())
      return target[key]
    },
    __readAt: layers.readAt,
    comp: layers.compositionNamed,
    audioLevel: layers.audioLevel,
    random: maths.uniform(draw),
    gaussRandom: maths.gaussian(draw),
    // Seed 0 brings back the offset that a job starts with. The generator is dropped so that the
    // next draw uses the new seed.
    seedRandom(offset, timeless = false) {
      const seed = numberOf(offset, 'The seed')
      Object.assign(job(), {
        offset: seed === 0 ? 0 : textHash(String(seed)),
        isTimeless: !!timeless,
        random: null,
      })
    },
    noise: (input) => valueNoise((job().seed ^ NOISE_SALT) >>> 0, numberOf(input, 'noise input')),
    // Flat points give an angle; as soon as one has a third number, both go to the host as six
    // numbers, missing ones as 0.
    lookAt: (from, to) =>
      from.length > 2 || to.length > 2
        ? host.lookAt(...[0, 1, 2].map((at) => from[at] ?? 0), ...[0, 1, 2].map((at) => to[at] ?? 0))
        : maths.angleTo(from, to),
    timeToFrames: (time = job().time, fps = job().fps) =>
      round(numberOf(time, 'The time') * numberOf(fps, 'The frame rate')),
    framesToTime: (frames, fps = job().fps) => numberOf(frames, 'Frames') / numberOf(fps, 'The frame rate'),
    posterizeTime(fps) {
      const steps = numberOf(fps, 'The frame rate')
      // At 10 steps a second 0.34 s becomes 0.3 s. The small addend keeps products that fall just
      // short of a whole number, such as 0.29 × 100, from losing a step; a rate of 0 or less holds
      // time at 0.
      const time = steps > 0 ? floor(job().time * steps + 1e-9) / steps : 0
      moveTo(time, time * job().fps)
      Object.assign(job(), { isPosterized: true, postValue: null })
      return time
    },
    prop: (itemId, name, time = job().time) => host.prop(itemId, name, numberOf(time, 'The time')),
  }

  const thisProperty = defineGetters({ ...property }, propertyValues)
  // A descriptor with `value` alone makes a name that cannot be written, so expressions cannot
  // replace `add` or `wiggle` by assignment.
  const constants = Object.entries(vocabulary).map(([name, value]) => [name, { value }])
  Object.defineProperties(globalThis, Object.fromEntries(constants))
  defineGetters(globalThis, {
    velocity: propertyValues.velocity,
    speed: propertyValues.speed,
    numKeys: propertyValues.numKeys,
    ...Object.fromEntries(OF_OWN_LAYER.map((name) => [name, () => layers.ownLayer()[name]])),
    ...Object.fromEntries(
      ['index', 'textIndex', 'textTotal', 'selectorValue'].map((name) => [name, () => job()[name]]),
    ),
    thisLayer: layers.ownLayer,
    thisComp: layers.thisComposition,
    thisProperty: () => thisProperty,
  })
  Object.defineProperties(globalThis, {
    time: {
      get: () => job().time,
      set: (value) => moveTo(numberOf(value, 'time'), value * job().fps),
    },
    frame: {
      get: () => job().frame,
      // At 30 frames a second `frame = 60` moves to 2 s. `Number` unwraps a property object, so
      // the job holds a plain number.
      set: (value) => moveTo(numberOf(value, 'frame') / job().fps, Number(value)),
    },
    value: {
      get: valueNow,
      set: (value) => Object.assign(job(), { value: plain(value), isPosterized: false }),
    },
  })
  freezeBuiltIns()

  /** The number, or x with y left in `lastY`. */
  const convert = (answer, isVector) => {
    const result = plain(answer)
    // Cleared first, so that an answer without y leaves no older one behind. Expressions nested in
    // this one have ended by now, so theirs cannot overwrite it.
    lastY = Number.NaN
    if (result === undefined || result === null) throw new Error('The expression ends without a value')
    if (isList(result)) {
      if (result.length === 1 && isVector) {
        throw new Error('The expression returns one number where [x, y] is needed')
      }
      if (result.length > 1 && !isVector) {
        throw new Error('The expression returns [x, y], but this property takes a number')
      }
      if (isVector) lastY = numberOf(result[1], 'The result')
      return numberOf(result[0], 'The result')
    }
    if (typeof result !== 'number' && typeof result !== 'boolean') {
      const kind = typeof result === 'string' ? 'text' : `a ${typeof result}`
      throw new Error(`The expression returns ${kind} where a number is needed`)
    }
    if (isVector) throw new Error('The expression returns a number, but this property takes [x, y]')
    return Number(result)
  }

  return {
    define(body, slot) {
      slots.set(slot, compile(body))
      return slot
    },
    forget: (slot) => Number(slots.delete(slot)),
    fps(framesPerSecond) {
      rate = framesPerSecond
      return rate
    },
    run(packed, frame, x, y, seed, layer) {
      // One number carries slot and kind: 7 is slot 3 with [x, y], 6 is slot 3 with a number.
      const isVector = packed % 2 === 1
      const value = isVector ? [x, y] : x
      return convert(runSlot((packed - Number(isVector)) / 2, frame, seed, layer, value), isVector)
    },
    // Runs the slot once for each value between the commas, with `textIndex` from 1 and a seed of
    // its own; only the first number of a list counts.
    runText(slot, frame, seed, layer, textTotal, values) {
      return values
        .split(',')
        .map((value, at) => {
          const text = { textIndex: at + 1, textTotal, selectorValue: Number(value) }
          const answer = runSlot(slot, frame, seed + (at + 1) * GOLDEN, layer, 0, text)
          return convert(isList(answer) ? answer[0] : answer, false)
        })
        .join()
    },
    resultY: () => lastY,
  }
}

function defineGetters(object, getters) {
  for (const [name, get] of Object.entries(getters)) Object.defineProperty(object, name, { get })
  return object
}

/** The engine lets scripts define the names of a frozen global object anew. */
function guardDefinitions(world) {
  const guard = (holder, name) => {
    const define = holder[name]
    // Not an arrow function, as `__defineGetter__` gets its object as `this`, the others as the
    // first argument.
    holder[name] = function (target, ...rest) {
      if (target === world || this === world) throw new TypeError('This name cannot be changed')
      return Reflect.apply(define, this, [target, ...rest])
    }
  }
  for (const name of ['defineProperty', 'defineProperties']) guard(Object, name)
  for (const name of ['__defineGetter__', '__defineSetter__']) guard(Object.prototype, name)
  guard(Reflect, 'defineProperty')
}

/** No expression may leave anything behind for the others. */
function freezeBuiltIns() {
  // The global object counts as met; otherwise its own `globalThis` property would get it frozen
  // too early for the delete below.
  const met = new Set([globalThis])
  const freezeWithin = (value) => {
    for (const key of Reflect.ownKeys(value)) {
      // Descriptors are read rather than values, since getters such as `time` throw while no
      // expression runs.
      const { value: inner, get, set } = Object.getOwnPropertyDescriptor(value, key)
      for (const part of [inner, get, set]) freezeAll(part)
    }
  }
  const freezeAll = (value) => {
    // Primitives have nothing to freeze; `met` ends circles such as a prototype and its
    // constructor.
    if (Object(value) !== value || met.has(value)) return
    met.add(value)
    freezeWithin(value)
    freezeAll(Object.getPrototypeOf(value))
    Object.freeze(value)
  }
  // Kept under a name of its own, because `globalThis` is deleted before the final freeze.
  const world = globalThis
  guardDefinitions(world)
  freezeWithin(world)
  delete world.globalThis
  Object.freeze(world)
}
