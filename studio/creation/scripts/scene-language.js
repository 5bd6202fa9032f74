// The language of scene scripts; runs in the sandbox, once before all of them. Times are seconds, sizes px.
export default (builders, recipes) => {
  // The builders below fill this one plan by side effect, and `__run` hands the same object back.
  // Its lists have to stay the same arrays: `camera` and `light` hold on to `plan.cameras` and
  // `plan.lights`, and `taken` splices entries out of them in place.
  const plan = {
    nodes: [],
    animations: [],
    sequences: [],
    cameras: [],
    lights: [],
    shaders: [],
    edits: [],
    controls: [],
  }
  const world = globalThis
  const counts = {}
  /** Nodes that something holds already, by id. */
  const held = new Set()

  const fail = (message) => {
    throw new Error(message)
  }
  // Counts by kind and steps over ids that a node has already: if a script named a node `shape1`,
  // the next shape without an id becomes `shape2`.
  const nextId = (kind) => {
    counts[kind] = (counts[kind] ?? 0) + 1
    const id = `${kind}${counts[kind]}`
    return plan.nodes.some((node) => node.id === id) ? nextId(kind) : id
  }
  const isHandle = (value) => value instanceof Handle
  /** The name of a node, given by its handle or by itself. */
  const idOf = (target, call) => {
    if (isHandle(target)) return target.id
    if (typeof target === 'string') return target
    return fail(`${call} takes a node: the handle that its builder returned, or its id.`)
  }
  // Nested lists are flattened to any depth, and a single value becomes a list of one. So
  // `undefined` gives `[undefined]`, which `childrenOf` then empties.
  const listOf = (value) => (Array.isArray(value) ? value.flat(Infinity) : [value])
  /** Leaves out what a condition left out. */
  const childrenOf = (value) => listOf(value).filter(Boolean)

  /** Holds a function to the arguments that it has: what it would pass over is refused. */
  const checked =
    (name, run, { takes, does, options: known }) =>
    (...args) => {
      // Reads the argument names out of the signature text. A bracketed part counts as one name,
      // so `node, [x, y], options` gives three.
      const names = takes.match(/\[.*?\]|\w+/g)
      const refuse = (fault) => fail(`${fault} Write ${name}(${takes}): ${does.replaceAll('`', '')}.`)
      // As map and forEach call it, with the place and the whole list behind the entry.
      const given = Array.isArray(args[2]) && args[2][args[1]] === args[0] ? args.slice(0, 1) : args
      if (given.length > names.length)
        refuse(`${name} takes ${names.length} of these ${given.length} values.`)
      for (const [at, value] of given.entries()) {
        // Handles are objects too, so they are excluded by hand; arrays, functions and null have
        // another tag and don't match.
        const isRecord = Object.prototype.toString.call(value) === '[object Object]' && !isHandle(value)
        const takesRecord = names[at] === 'options' || names[at] === 'behaviour'
        // In an options or behaviour place, a truthy value that is no record is refused, while
        // null or false passes. In any other place a record is refused, which catches options that
        // were written one argument too early.
        if (takesRecord ? value && !isRecord : isRecord) {
          refuse(`${name} takes no ${isRecord ? 'options' : JSON.stringify(value)} as ${names[at]}.`)
        }
      }
      // Without an `options` name the index is -1, which finds nothing and gives the empty record.
      // The names are compared only if the entry lists its options.
      const options = given[names.indexOf('options')] || {}
      const unknown = known && Object.keys(options).find((option) => !known.includes(option))
      if (unknown) refuse(`${name} has no ${unknown} option.`)
      // Falsy options become `undefined`, because default parameters such as `{ at = 0 } = {}`
      // apply to `undefined` alone; taking null apart would throw.
      return run(...given.map((value, at) => (names[at] === 'options' ? value || undefined : value)))
    }

  // What a script passes around instead of the node itself: the id, and for a region also the part
  // of the picture. It is frozen, so the id keeps matching the entry in the plan.
  class Handle {
    constructor(id, rect) {
      this.id = id
      if (rect) this.rect = rect
      Object.freeze(this)
    }
  }

  // Every node enters the plan here. The options of the script are spread after the fields of the
  // builder and therefore win. `over` and `matte` are taken out first, as they may hold handles,
  // while the plan refers to nodes by id.
  const add = (kind, fields, options = {}) => {
    const { over, matte, ...rest } = options
    const node = { id: rest.id ?? nextId(kind), kind, ...fields, ...rest }
    // A handle from `region` brings its `rect` along; any other handle leaves it undefined. A
    // value that is no handle is stored as the script wrote it.
    if (over) node.over = isHandle(over) ? { node: over.id, rect: over.rect } : over
    if (matte)
      node.matte = isHandle(matte) || typeof matte === 'string' ? { node: idOf(matte, 'matte') } : matte
    plan.nodes.push(node)
    return new Handle(node.id)
  }
  // Turns children into ids and marks them as held, so that `beats` doesn't pick them up a second
  // time as loose nodes.
  const hold = (children, call) =>
    childrenOf(children).map((child) => {
      const id = idOf(child, call)
      held.add(id)
      return id
    })

  // The content wins, then the joined spans: null with the spans `Hi ` and `you` gives `Hi you`.
  // Numbers become strings, and 0 stays `0`.
  const text = (content, options = {}) =>
    add(
      'text',
      { content: String(content ?? options.spans?.map((span) => span.text).join('') ?? '') },
      options,
    )
  const shape = (type, options) => add('shape', { shape: type }, options)
  const rect = (options) => shape('rectangle', options)
  const ellipse = (options) => shape('ellipse', options)
  const path = (points, options) => add('shape', { shape: 'path', points }, options)
  // Path points are fractions of the box, so the two ends are scaled into it. From [0, 0] to [100,
  // 50] the box is 100 by 50, the points are [0, 0] and [1, 1], and x and y name its middle, 50
  // and 25. The minimum of 1 keeps level and upright lines from dividing by zero.
  const line = ([x1, y1], [x2, y2], options = {}) => {
    const width = Math.max(1, Math.abs(x2 - x1))
    const height = Math.max(1, Math.abs(y2 - y1))
    const [left, top] = [Math.min(x1, x2), Math.min(y1, y2)]
    const points = [
      [(x1 - left) / width, (y1 - top) / height],
      [(x2 - left) / width, (y2 - top) / height],
    ]
    const place = { x: (x1 + x2) / 2, y: (y1 + y2) / 2, width, height }
    return path(points, { stroke: '#ffffff', strokeWidth: 4, closed: false, ...place, ...options })
  }
  const group = (children, options) => add('group', { children: hold(children, 'group') }, options)
  const stacked = (layout) => (children, options) => group(children, { layout, ...options })
  const svg = (source, options) => add('svg', { source }, options)
  const logo3d = (source, options) => svg(source, { extrude: 40, name: 'Logo', ...options })

  // Colour and font settings go to the label; all other options go to the group around it, so a
  // `width` sizes the button and not its text. `input` and `card` divide their options in the same
  // way.
  const button = (label, { color = '#ffffff', fontSize = 28, fontWeight = 'semibold', ...options } = {}) =>
    group([text(label, { color, fontSize, fontWeight })], {
      ...{ fill: '#2563eb', radius: 14, padding: [16, 32, 16, 32], align: 'center', role: 'ui' },
      ...{ name: String(label), ...options },
    })
  const input = (placeholder, { color = '#6b7280', fontSize = 26, ...options } = {}) =>
    group([text(placeholder, { color, fontSize, align: 'left' })], {
      ...{ fill: '#ffffff', stroke: '#d1d5db', strokeWidth: 2, radius: 12, padding: [16, 24, 16, 24] },
      ...{ layout: 'row', align: 'center', role: 'ui', name: String(placeholder), ...options },
    })
  // A missing title or body leaves `false` in the list, which `hold` drops by way of `childrenOf`.
  // The test is for `undefined`, so an empty title still makes a text node.
  const card = ({ title, body, color = '#111827', ...options } = {}) => {
    const lines = [
      title !== undefined && text(title, { color, fontSize: 36, fontWeight: 'bold', align: 'left' }),
      body !== undefined && text(body, { color, fontSize: 26, align: 'left', opacity: 0.75 }),
    ]
    const look = {
      fill: '#ffffff',
      radius: 20,
      padding: 32,
      gap: 14,
      role: 'ui',
      name: String(title ?? 'Card'),
    }
    return group(lines, { ...look, ...options })
  }
  // The outline in fractions of the cursor's box. Its first point, the top left corner, is the
  // tip.
  const CURSOR = [
    [0, 0],
    [0, 0.84],
    [0.27, 0.62],
    [0.44, 1],
    [0.62, 0.92],
    [0.45, 0.55],
    [0.82, 0.52],
  ]
  const cursor = (options) =>
    path(CURSOR, {
      ...{
        name: 'Cursor',
        width: 40,
        height: 56,
        fill: '#111827',
        stroke: '#ffffff',
        strokeWidth: 3,
        role: 'ui',
      },
      ...options,
    })
  // Number settings may stand directly in the options or in a nested `counter` record. Each
  // default reads from that record, so `{ decimals: 2 }` wins over `{ counter: { decimals: 1 } }`.
  const counter = (
    value = 0,
    {
      counter: format = {},
      decimals = format.decimals,
      prefix = format.prefix,
      suffix = format.suffix,
      grouping = format.grouping,
      numberStyle = format.numberStyle,
      ...options
    } = {},
  ) => {
    // `value` comes after the spread, so the first argument replaces a value in the nested record.
    const own = { ...format, value, decimals, prefix, suffix, grouping, numberStyle }
    return text('', { fontSize: 96, fontWeight: 'bold', ...options, counter: own })
  }

  const image = (asset, options) => add('image', { asset }, options)
  const video = (asset, options) => add('video', { asset }, options)
  // Reads the canvas at the time of the call, and sizes the node to all of it unless the options
  // say otherwise.
  const plate = (asset, { kind = 'image', ...options } = {}) => {
    const { width, height } = world.canvas
    return add(kind, { asset, name: 'Background', width, height, fit: 'cover' }, options)
  }
  const reference = (asset, options) =>
    plate(asset, { name: 'Reference', guide: true, fit: 'contain', ...options })
  // Adds no node: it names one that exists, together with a part of it. `add` reads that part for
  // `over`, and `call` and `aimed` read it for animations.
  const region = (node, box) => new Handle(idOf(node, 'region'), box)
  const model = (asset, options) => add('model', { asset }, options)
  const primitive = (type, options) => add('primitive', { shape: type }, options)

  // Cameras and lights go to their own lists and not to `plan.nodes`. The id is set last, so an
  // `id: undefined` in the options can't displace the counted one.
  const standalone =
    (list, kind) =>
    (options = {}) => {
      const entry = { ...options, id: options.id ?? nextId(kind) }
      list.push(entry)
      return new Handle(entry.id)
    }
  const camera = standalone(plan.cameras, 'camera')
  const light = standalone(plan.lights, 'light')
  /** A handle given to a precomp takes its camera or light out of the top level. */
  const taken = (entries, list, kind) =>
    childrenOf(entries).map((entry) => {
      // A plain record is a camera or light written in place. A handle names one in the top-level
      // list, and is moved out of it, so a second precomp that asks for the same handle fails.
      if (!isHandle(entry)) return { ...entry, id: entry.id ?? nextId(kind) }
      const at = list.findIndex(({ id }) => id === entry.id)
      return at < 0 ? fail(`No ${kind} is called “${entry.id}”.`) : list.splice(at, 1)[0]
    })
  // `camera` is another name for `cameras`; with both given, `cameras` counts. Either takes one
  // entry or a list.
  const precomp = (children, { camera: view, cameras = view, lights, ...options } = {}) =>
    add(
      'precomp',
      {
        children: hold(children, 'precomp'),
        cameras: taken(cameras, plan.cameras, 'camera'),
        lights: taken(lights, plan.lights, 'light'),
      },
      options,
    )

  // Turns each beat into a precomp, lays them end to end and records them as one sequence. The
  // work for a beat hangs on what its `build` adds to the shared plan, so the state before the
  // call is noted first and compared afterwards.
  const beats = (list, { transition = null, at = 0, ambient } = {}) => {
    // There is one transition fewer than there are beats, and each belongs to the earlier beat of
    // its pair. A beat's own `null` switches the shared transition off, while `undefined` takes it
    // over. A bare name lasts 0.5 s.
    const transitions = list.slice(1).map((_next, index) => {
      const wanted = list[index].transition === undefined ? transition : list[index].transition
      return typeof wanted === 'string' ? { preset: wanted, duration: 0.5 } : wanted
    })
    let start = at
    const handles = list.map(
      ({ id, duration, build, transition: _own, ambient: _drift, ...options }, index) => {
        if (typeof build !== 'function') fail(`Beat “${id}” has no build, the function that makes its nodes.`)
        if (typeof duration !== 'number') fail(`Beat “${id}” has no duration, its length in seconds.`)
        const before = plan.nodes.length
        // Remembers the entries themselves and not the length of the lists, because a precomp
        // inside `build` may splice out cameras or lights and shift the places.
        const around = new Set([...plan.cameras, ...plan.lights])
        // The outer 3D settings are set aside, so that a `scene3d` call inside `build` counts for
        // this beat alone. They are put back once the beat's own have been read.
        const outer3d = plan.scene3d
        plan.scene3d = undefined
        const built = build({ id, duration, index, start })
        // Cameras and lights that `build` left at the top level, as handles, so that `precomp`
        // moves them into the beat through `taken`.
        const own = (entries) =>
          entries.filter((entry) => !around.has(entry)).map((entry) => new Handle(entry.id))
        const scene = plan.scene3d && { scene3d: plan.scene3d }
        plan.scene3d = outer3d
        // A build that returns nothing gets all its loose nodes as children. Nodes in a group or
        // precomp come with their holder, and those laid `over` another node are left out. If it
        // returns something, just that goes in.
        const loose = plan.nodes.slice(before).filter((node) => !held.has(node.id) && !node.over)
        const children = built === undefined ? loose.map((node) => node.id) : built
        // The composition runs on through the transition that follows: 1 s with a transition of
        // 0.5 s gives 1.5 s of content, while the precomp's own duration stays 1 s.
        const length = duration + (transitions[index]?.duration ?? 0)
        const { composition, camera: view, cameras = view, lights, ...rest } = options
        const beat = precomp(children, {
          ...{ id, name: id, at: start, duration, ...rest },
          composition: { duration: length, ...scene, ...composition },
          cameras: [cameras, own(plan.cameras)],
          lights: [lights, own(plan.lights)],
        })
        // Moves on by the duration without the transition, so with beats of 2 s and 3 s from 0 the
        // second starts at 2, whatever lies between them.
        start += duration
        return beat
      },
    )
    // A beat's own `ambient` goes before the shared one, and its `false` switches drifting off.
    // The list is recorded only if at least one beat drifts.
    const drifts = list.map((beat) => Boolean(beat.ambient ?? ambient))
    plan.sequences.push({
      beats: handles.map(({ id }) => id),
      transitions,
      ...(drifts.includes(true) && { ambient: drifts }),
    })
    return handles
  }

  const edit = (id, set) => {
    plan.edits.push({ id: idOf(id, 'edit'), set })
  }
  // Repeated calls add up, and a later one replaces just the fields that it names.
  const scene3d = (settings) => {
    plan.scene3d = { ...plan.scene3d, ...settings }
  }
  // Colours need six or eight hex digits: `#ff0000` is a colour, `#fff` is text.
  const kindOfSetting = (value) => {
    if (typeof value === 'boolean') return 'boolean'
    if (typeof value === 'number') return 'number'
    return /^#[0-9a-f]{6}([0-9a-f]{2})?$/i.test(value) ? 'color' : 'text'
  }
  const param = (id, initial, { label = id, min, max, step, kind, options } = {}) => {
    const type = kind ?? (options ? 'enum' : kindOfSetting(initial))
    // Without limits the range is made to hold the initial value: 80 gives 0 to 160, 0.5 gives 0
    // to 100, and -20 gives -20 to 100.
    const range = {
      min: min ?? Math.min(0, initial),
      max: max ?? Math.max(100, initial * 2),
      ...(step !== undefined && { step }),
    }
    const extra = type === 'number' ? range : type === 'enum' ? { options } : {}
    plan.controls.push({ id, label, kind: type, default: initial, ...extra })
    // Chosen values arrive from outside the script, by id. Only own keys count, so a setting named
    // `toString` isn't answered by the prototype. The control records the script's own value as
    // its default in either case.
    const values = world.__values ?? {}
    return Object.hasOwn(values, id) ? values[id] : initial
  }
  // Returns the name to use as an effect's type, such as `shader:shader1`.
  const shader = (definition) => {
    const handle = definition.handle ?? nextId('shader')
    plan.shaders.push({ ...definition, handle })
    return `shader:${handle}`
  }

  // Records one animation of one node; `idOf` refuses a list here. Recipes that take several nodes
  // go through `simple`, which calls this for each.
  const call = (recipe, target, options) => {
    const node = idOf(target, `anim.${recipe}`)
    const part = isHandle(target) && target.rect ? { rect: target.rect } : {}
    plan.animations.push({ recipe, node, ...part, ...options })
  }
  // The second node of a recipe. Its region is stored as `targetRect`, since `rect` belongs to the
  // first node.
  const aimed = (target, name) => ({
    target: idOf(target, `anim.${name}`),
    ...(isHandle(target) && target.rect && { targetRect: target.rect }),
  })
  const simple = (recipe) => (target, options) => {
    for (const node of listOf(target)) call(recipe, node, options)
  }
  const anim = {
    ...Object.fromEntries(
      ['fadeIn', 'fadeOut', 'pop', 'drawOn', 'typewriter', 'highlight', 'underline', 'zoom', 'turntable'].map(
        (recipe) => [recipe, simple(recipe)],
      ),
    ),
    slideIn: (node, options) => simple('slideIn')(node, options),
    slideOut: (node, options) => simple('slideOut')(node, options),
    click: (node, target, options) => call('click', node, { ...aimed(target, 'click'), ...options }),
    callout: (node, target, options) => call('callout', node, { ...aimed(target, 'callout'), ...options }),
    fontAxis: (node, axis, options) => call('fontAxis', node, { axis, ...options }),
    color: (node, property, options) => call('color', node, { property, ...options }),
    keyframes: (node, property, keys, options) => call('keyframes', node, { property, keys, ...options }),
    expression: (node, property, source, options) =>
      call('expression', node, { property, source, ...options }),
    behaviour: (node, behaviour) => call('behaviour', node, { behaviour }),
    count: (node, options) => call('count', node, options),
    along: (node, options) => call('along', node, options),
    text: (node, texts, options) => call('text', node, { texts: listOf(texts), ...options }),
    preset: (nodes, preset, options) => simple('preset')(nodes, { preset, ...options }),
    accent: (nodes, accent, options) => simple('accent')(nodes, { accent, ...options }),
    // Starts each node a little later: three nodes with `at` 1 and `each` 0.1 start at 1, 1.1 and
    // 1.2 s. Nested lists are counted in their flattened order.
    stagger(nodes, recipe, { at = 0, each = 0.1, ...options } = {}) {
      // Names are looked up at the time of the call, after the loop below has put the checked
      // functions into `anim`. The comparisons with `anim.preset` and `anim.accent` therefore also
      // hold for a function that the script passes.
      const run = typeof recipe === 'function' ? recipe : Object.hasOwn(anim, recipe) && anim[recipe]
      if (!run) fail(`anim.stagger knows no recipe ${recipe}.`)
      // These two take their look before the options.
      const look = run === anim.preset ? [options.preset] : run === anim.accent ? [options.accent] : []
      listOf(nodes).forEach((node, index) => {
        run(node, ...look, { ...options, at: at + index * each })
      })
    },
    cameraFlight: (node, options) => call('cameraFlight', node, options),
    orbit: (node, options) => call('orbit', node, options),
    rackFocus: (node, { toNode, ...options } = {}) =>
      call('rackFocus', node, { ...(toNode && { toNode: idOf(toNode, 'anim.rackFocus') }), ...options }),
    dollyZoom: (node, { subjectNode, ...options } = {}) =>
      call('dollyZoom', node, {
        ...(subjectNode && { subjectNode: idOf(subjectNode, 'anim.dollyZoom') }),
        ...options,
      }),
  }

  // The functions are replaced inside `anim` itself, so recipes that `stagger` calls are checked
  // as well. This has to come before `turntable` is made a global, or the global would be the
  // unchecked one.
  for (const [name, recipe] of Object.entries(recipes)) {
    anim[name] = checked(`anim.${name}`, anim[name], recipe)
  }
  const made = {
    ...{ text, rect, ellipse, shape, path, line, group, svg, precomp, beats },
    ...{ row: stacked('row'), column: stacked('column'), grid: stacked('grid'), stack: stacked('overlay') },
    ...{ button, input, card, cursor, counter, image, video, plate, reference, region, model, primitive },
    ...{ camera, light, scene3d, logo3d, edit, param, shader },
  }
  // A function becomes a global through its entry in `builders`; a name that stands in `made`
  // alone stays out of reach.
  for (const [name, builder] of Object.entries(builders)) world[name] = checked(name, made[name], builder)
  // Makes a misspelt recipe fail with the list of names, where a plain object would answer
  // `undefined`. Symbols pass through, as the language itself asks for them.
  const known = (_target, name) =>
    name in anim || typeof name !== 'string'
      ? anim[name]
      : fail(`anim has no ${name}; it has ${Object.keys(recipes).join(', ')}.`)
  Object.assign(world, { anim: new Proxy(anim, { get: known }), turntable: anim.turntable })
  // Code compiled this way sees globals and none of the constants in this closure, so a script
  // reaches the plan through the builders.
  const compile = Function
  /** The compiler puts a head of its own before the script. */
  const HEAD_LINES = 2
  const withLine = (error, source) => {
    const line = Number(/<input>:(\d+)/.exec(error?.stack)?.[1]) - HEAD_LINES
    const place = line > 0 ? ` (line ${Math.min(line, source.split('\n').length)})` : ''
    const hint = / is not defined$/.test(error?.message)
      ? '. quobrix docs sdk lists what a script can call'
      : ''
    return new Error(`${error?.message ?? error}${place}${hint}`)
  }
  /** What the script makes, unless it returns a plan of its own. */
  world.__run = (source) => {
    let returned
    try {
      // The directive shares a line with the start of the source, so it shifts no line numbers.
      // The script becomes a function body, which lets it use `return`.
      returned = compile(`'use strict';${source}\n`)()
    } catch (error) {
      throw withLine(error, source)
    }
    // A returned handle, or a list of them, is no plan; then what the builders collected counts.
    const isOwn =
      returned !== null && typeof returned === 'object' && !isHandle(returned) && !Array.isArray(returned)
    return isOwn ? returned : plan
  }
  return {}
}
