type Fields = Record<string, unknown>

const still = (k: unknown) => ({ a: 0, k })

/** Where it stands and how it looks, unless a layer says otherwise. */
const AT_REST = {
  o: still(100),
  r: still(0),
  p: still([50, 50, 0]),
  a: still([0, 0, 0]),
  s: still([100, 100, 100]),
}

/** Two seconds of 100 × 100 px; for tests alone, as all here. */
export function makeLottie(layers: readonly object[], fields: Fields = {}): Fields {
  const head = { v: '5.7.0', fr: 30, ip: 0, op: 60, w: 100, h: 100, nm: 'test', ddd: 0, assets: [] }
  return { ...head, layers, ...fields }
}

export function makeLottieLayer(shapes: readonly object[], { ks, ...fields }: Fields = {}): Fields {
  const timing = { ip: 0, op: 60, st: 0, sr: 1 }
  const placement = { ...AT_REST, ...(ks as object) }
  return { ty: 4, nm: 'layer', ind: 1, bm: 0, ddd: 0, ao: 0, ...timing, ks: placement, shapes, ...fields }
}

/** Around the middle of its layer. */
export function makeLottieSquare(side = 50): Fields {
  return { ty: 'rc', d: 1, s: still([side, side]), p: still([0, 0]), r: still(0) }
}

/** Each channel 0 to 1. */
export function makeLottieFill(color: readonly number[], fields: Fields = {}): Fields {
  return { ty: 'fl', c: still([...color, 1]), o: still(100), r: 1, ...fields }
}

export function makeLottieRepeater(copies: number): Fields {
  const step = { ...AT_REST, p: still([1, 0]), so: still(100), eo: still(100) }
  return { ty: 'rp', c: still(copies), o: still(0), m: 1, tr: step }
}

export function makeLottieText(text: string, fields: Fields = {}): Fields {
  const document = { s: 40, f: 'Any', t: text, ca: 0, j: 0, tr: 0, lh: 48, ls: 0, fc: [1, 0, 0] }
  const content = { d: { k: [{ s: document, t: 0 }] }, p: {}, m: { g: 1, a: still([0, 0]) }, a: [] }
  return makeLottieLayer([], { ty: 5, t: content, ks: { p: still([5, 60, 0]) }, ...fields })
}

/** Red at the start, red at the end; between them the square goes from the left to the right. */
export function makeSlidingSquare(): Fields {
  const ease = { x: [0.5], y: [0.5] }
  const keys = [
    { t: 0, s: [10, 50, 0], i: ease, o: ease },
    { t: 59, s: [90, 50, 0] },
  ]
  const layer = makeLottieLayer([makeLottieSquare(20), makeLottieFill([1, 0, 0])], {
    ks: { p: { a: 1, k: keys } },
  })
  return makeLottie([layer])
}
