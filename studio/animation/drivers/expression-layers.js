// Layers, compositions and markers as expressions see them; runs in the sandbox.
export default (host, { isList, plain, numberOf, nearestOf, functions }, job) => {
  const { sub, div, length } = functions
  const { create, defineProperty, freeze, getOwnPropertyDescriptors, setPrototypeOf } = Object
  // Must equal the factor of the host. A reference is the scope times this plus the layer number:
  // 65539 is the third layer of scope 1.
  const SCOPE = 65536
  const VELOCITY_STEP = 0.001

  /** In the order of the host's table. */
  const SLOTS = [
    ...['position', 'scale', 'rotation', 'opacity', 'anchorPoint', 'z', 'xRotation', 'yRotation'],
    ...['orientationX', 'orientationY', 'orientationZ'],
    ...['pointOfInterestX', 'pointOfInterestY', 'pointOfInterestZ', 'zoom'],
    ...['intensity', 'coneAngle', 'coneFeather', 'radius', 'falloffDistance'],
    ...['shadowDarkness', 'shadowDiffusion'],
  ]
  // Takes everything from `intensity` on, so a slot added at the end of SLOTS becomes a light
  // option too.
  const LIGHT_OPTIONS = SLOTS.slice(SLOTS.indexOf('intensity'))
  const LAYER_FACTS = ['name', 'inPoint', 'outPoint', 'startTime', 'width', 'height', 'parent', 'is3D']
  // The place in this list is the conversion number that the host receives.
  const CONVERSIONS = ['toComp', 'fromComp', 'toWorld', 'fromWorld', 'toCompVec']

  /** How a value that was read of a property is read at another time. */
  const readers = new WeakMap()
  // Shared by all values read of a property. The getters find the reader through `this`, so they
  // work on values that `property` has registered.
  const overTime = {
    get value() {
      // Gives back a plain copy of a list or the bare number, without the methods over time.
      return isList(this) ? Array.from(this) : this.valueOf()
    },
    valueAtTime(time) {
      return readers.get(this)(numberOf(time, 'The time'))
    },
    velocityAtTime(time) {
      const read = readers.get(this)
      const start = numberOf(time, 'The time')
      // A forward difference: 100 at 2 seconds and 100.2 at 2.001 make 0.2 / 0.001 = 200 per
      // second.
      return div(sub(read(start + VELOCITY_STEP), read(start)), VELOCITY_STEP)
    },
    speedAtTime(time) {
      return length(this.velocityAtTime(time))
    },
    get velocity() {
      return this.velocityAtTime(job().time)
    },
    get speed() {
      return length(this.velocity)
    },
  }
  // Descriptors carry the getters over as getters; copying by assignment would run them here,
  // where there is no value. Frozen, since many values share these prototypes.
  const numberOverTime = freeze(create(Number.prototype, getOwnPropertyDescriptors(overTime)))
  const listOverTime = freeze(create(Array.prototype, getOwnPropertyDescriptors(overTime)))

  const property = (read) => {
    // A bare number can neither be a key of a WeakMap nor take a prototype, so it is boxed;
    // arithmetic still works through valueOf. Lists are objects already.
    const value = Object(read(job().time))
    readers.set(value, read)
    return setPrototypeOf(value, isList(value) ? listOverTime : numberOverTime)
  }

  const addGetters = (object, names, get) => {
    // Nothing is read until the script touches the property, and each touch reads again.
    for (const name of names) defineProperty(object, name, { get: () => get(name), enumerable: true })
    return object
  }

  /** Of layers and their transforms: the layer's reference, and the readers behind its properties. */
  const placements = new WeakMap()

  // Building a layer asks the host nothing; its facts and values are fetched when a script reads
  // them.
  const makeLayer = (ref) => {
    let facts
    const fact = (name) => {
      // One call brings all facts, which then stay with this layer object.
      facts ??= host.layerInfo(ref)
      return facts[LAYER_FACTS.indexOf(name)]
    }
    const slot = (name) => {
      const number = SLOTS.indexOf(name)
      return (time) => host.read(ref, number, time)
    }
    const axes = (name) => {
      const [x, y, z] = ['X', 'Y', 'Z'].map((axis) => slot(name + axis))
      return (time) => [x(time), y(time), z(time)]
    }
    const flatPosition = slot('position')
    const depth = slot('z')
    // Readers by property name, each from a time to a plain value. Position has three parts on a
    // 3D layer and two otherwise; `rotation` and `zRotation` share a slot.
    const placement = {
      position: (time) => (fact('is3D') ? [...flatPosition(time), depth(time)] : flatPosition(time)),
      scale: slot('scale'),
      rotation: slot('rotation'),
      opacity: slot('opacity'),
      anchorPoint: slot('anchorPoint'),
      xRotation: slot('xRotation'),
      yRotation: slot('yRotation'),
      zRotation: slot('rotation'),
      orientation: axes('orientation'),
      pointOfInterest: axes('pointOfInterest'),
    }
    const transform = addGetters({}, Object.keys(placement), (name) => property(placement[name]))

    // The transform is the prototype, so `layer.position` and `layer.transform.position` come from
    // the same getter.
    const layer = create(transform, {
      index: { value: ref % SCOPE },
      transform: { value: transform },
      text: { value: freeze(addGetters({}, ['sourceText'], () => host.text(ref))) },
      cameraOption: { value: freeze(addGetters({}, ['zoom'], () => property(slot('zoom')))) },
      lightOption: { value: freeze(addGetters({}, LIGHT_OPTIONS, (name) => property(slot(name)))) },
      hasParent: { get: () => fact('parent') > 0 },
      parent: {
        // The parent's number counts within the same composition, so the scope is taken from the
        // reference: (65539 - 3) / 65536 = 1.
        get: () => (fact('parent') > 0 ? findLayer(fact('parent'), (ref - (ref % SCOPE)) / SCOPE) : null),
      },
      marker: { get: () => markersOf(ref) },
    })
    // `parent` and `is3D` stay out: the first has its own getter that gives a layer, the second
    // serves only the code here.
    addGetters(layer, LAYER_FACTS.slice(0, 6), fact)
    layer.effect = (effect) => {
      const param = (name) => property((time) => host.effect(ref, effect, name, time))
      // Lets a script write `effect("Blur")("Radius")` as well as
      // `effect("Blur").param("Radius")`. Names are not checked until a parameter is read.
      param.param = param
      return freeze(param)
    }
    CONVERSIONS.forEach((name, conversion) => {
      layer[name] = (point, time = job().time) => {
        // The point may be a value read of a property, hence `plain`. A point of two parts gets a
        // depth of 0.
        const place = plain(point)
        if (!isList(place) || place.length < 2 || place.length > 3) {
          throw new Error(`${name}() takes a point [x, y] or [x, y, z]`)
        }
        const [x, y, z = 0] = place.map((part) => numberOf(part, 'The point'))
        return host.space(ref, conversion, x, y, z, numberOf(time, 'The time'))
      }
    })
    // Both are registered, so `readAt` and `audioLevel` accept a transform as well as its layer.
    // Freezing comes last because the methods above are still being added to the layer.
    for (const owner of [layer, transform]) {
      placements.set(owner, { ref, placement })
      freeze(owner)
    }
    return layer
  }

  const markersOf = (ref) => {
    const markers = host.markers(ref).map(([time, comment]) => ({ time, comment }))
    // `at` counts from 0 and `index`, as scripts see it, from 1.
    const marker = (at) => ({ index: at + 1, ...markers[at], duration: 0 })
    return {
      numKeys: markers.length,
      key(number) {
        // Rounded before the test of the range, so key(1.4) is the first marker and key(0.4) is
        // refused.
        const at = Math.round(numberOf(number, 'The marker index'))
        if (at >= 1 && at <= markers.length) return marker(at - 1)
        throw new Error(`marker.key(${at}) is out of range: there are ${markers.length} markers`)
      },
      nearestKey(time) {
        if (markers.length === 0) throw new Error('There are no markers')
        return marker(nearestOf(markers, numberOf(time, 'The time')))
      },
    }
  }

  /** What was found in a composition so far: the own one's finds serve every expression on its layers. */
  const findsIn = (scope) => {
    const { shared, others } = job()
    // The host numbers scopes above 0 anew for each job, so their finds are kept with the job and
    // not in `shared`.
    if (scope === 0) return shared
    others[scope] ??= { layers: new Map(), composition: null }
    return others[scope]
  }

  const findLayer = (key, scope) => {
    const { layers } = findsIn(scope)
    const named = plain(key)
    const known = layers.get(named)
    if (known) return known
    const isNumber = typeof named === 'number'
    if (!isNumber && typeof named !== 'string') throw new Error('layer() takes a layer name or number')
    if (isNumber && named < 1) throw new Error('Layer numbers start at 1')
    // The own layer's number is known already and needs no question to the host.
    const number = scope === 0 && named === job().index ? named : host.layer(named, scope)
    const layer = layers.get(number) ?? makeLayer(scope * SCOPE + number)
    // Stored under number and name, so layer("Ball") and layer(2) give the same object when Ball
    // is the second layer. A Map keeps 2 and "2" apart.
    layers.set(number, layer)
    layers.set(named, layer)
    return layer
  }

  const compositionAt = (scope) => {
    const finds = findsIn(scope)
    finds.composition ??= makeComposition(scope)
    return finds.composition
  }

  const makeComposition = (scope) => {
    // Asks the host on each read and picks by place, in the order that its `comp` returns.
    const fact = (at) => host.comp(scope)[at]
    return freeze({
      get width() {
        return fact(0)
      },
      get height() {
        return fact(1)
      },
      get duration() {
        return fact(2)
      },
      get numLayers() {
        return fact(3)
      },
      get frameDuration() {
        // The own composition takes the rate from the job and spares a call; 25 fps gives 0.04
        // seconds.
        return 1 / (scope === 0 ? job().fps : fact(4))
      },
      get marker() {
        // A reference with the layer number 0, which the host takes as the whole composition.
        return markersOf(scope * SCOPE)
      },
      get activeCamera() {
        // Asked anew each time, since the active camera depends on the time of the job.
        const number = host.activeCamera(job().time, scope)
        if (number === 0) throw new Error('This composition has no active camera')
        return findLayer(number, scope)
      },
      layer: (key) => findLayer(key, scope),
    })
  }

  return {
    thisComposition: () => compositionAt(0),
    compositionNamed(name) {
      const { named } = job()
      // Looked up before the type is tested: only strings are stored, so anything else falls
      // through to the error.
      const known = named.get(name)
      if (known) return known
      if (typeof name !== 'string') throw new Error('comp() takes a composition name')
      const composition = compositionAt(host.compRef(name))
      named.set(name, composition)
      return composition
    },
    ownLayer() {
      const { index } = job()
      if (index === 0) throw new Error('This expression stands on no layer')
      return findLayer(index, 0)
    },
    /** `owner.name.valueAtTime(time)` without an object for the value of now. */
    readAt(owner, name, time) {
      // Layers and transforms are read through their readers directly, which makes no boxed value.
      // Any other owner must hold a value with `valueAtTime` under that name.
      const known = placements.get(owner)
      return known ? known.placement[name](numberOf(time, 'The time')) : owner[name].valueAtTime(time)
    },
    audioLevel(source) {
      const { time } = job()
      if (source === undefined) return host.audio(0, time)
      const named = plain(source)
      const isKey = typeof named === 'string' || typeof named === 'number'
      // A name or number is sought in the own composition; a layer object brings its own reference
      // and may come from another.
      const layer = placements.get(isKey ? findLayer(named, 0) : source)
      if (!layer) throw new Error('audioLevel() takes a layer, its name or number')
      return host.audio(layer.ref, time)
    },
  }
}
