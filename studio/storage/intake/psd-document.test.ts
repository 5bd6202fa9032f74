/*
 * Checks the PSD reader against small documents built in memory by the fixture. The tests cover
 * layer order and groups, flattened pictures in several colour modes and depths, the notes on what
 * gets lost, and the errors for files that are refused. Pixels are compared by unpacking the PNG
 * that the reader returns, mostly just its first pixel.
 */
import { unzlibSync } from 'fflate'
import { expect, it } from 'vitest'
import { readPsdDocument } from './psd-document'
import { makeInkProfile, makePsd, type PsdFixtureLayer } from './psd-fixture'

const NO_BOX: PsdFixtureLayer['box'] = [0, 0, 0, 0]

/** The first pixel; the encoder stores each as the difference to the one before. */
function firstPixel(png: Uint8Array): number[] {
  // The offset is needed because the PNG may be a view into a larger buffer.
  const view = new DataView(png.buffer, png.byteOffset)
  // The signature and the header chunk take 33 bytes.
  const pixels = unzlibSync(png.subarray(41, 41 + view.getUint32(33)))
  // Byte 0 is the row's filter type. The first pixel has none before it, so its four bytes stand
  // unchanged. This holds for RGBA files whose picture data follows the header directly, with no
  // profile between them.
  return [...pixels.subarray(1, 5)]
}

/**
 * Throws the reader's own message, so that a refused fixture shows its reason and not a missing
 * field.
 */
async function readPsd(fixture: Parameters<typeof makePsd>[0]) {
  const read = await readPsdDocument(makePsd(fixture).buffer)
  if (!read.ok) throw new Error(read.message)
  return read
}

it('reads layers from the top down, as they show inside their groups', async () => {
  // The fixture lists layers from the bottom up, the reverse of what the reader returns. Section 3
  // opens a group from below, and section 1 closes it on top, carrying its name, opacity and
  // visibility.
  const { layers, notes, width, height } = await readPsd({
    layers: [
      { name: 'Grund', rgba: [1, 2, 3, 255] },
      { section: 3, name: '</Layer group>', box: [0, 0, 0, 0] },
      { name: 'Über', box: [-1, 1, 2, 1], rgba: [200, 0, 0, 128], blendKey: 'mul ', opacity: 51 },
      { section: 1, name: 'Gruppe', box: [0, 0, 0, 0], isHidden: true, opacity: 127.5 },
      { isHidden: true, blendKey: 'xyz ', isClipped: true, hasMask: true },
      { blendKey: 'xyz ' },
    ],
  })
  expect([width, height]).toEqual([4, 2])
  // Opacity is left out here because it is compared with a tolerance below. `Über` is hidden only
  // through its group, and the unnamed layers are numbered from the top.
  expect(layers.map(({ png, opacity, ...layer }) => layer)).toEqual([
    { name: 'Layer 1', left: 0, top: 0, width: 4, height: 2, blendMode: 'normal', visible: true },
    { name: 'Layer 2', left: 0, top: 0, width: 4, height: 2, blendMode: 'normal', visible: false },
    { name: 'Über', left: -1, top: 1, width: 2, height: 1, blendMode: 'multiply', visible: false },
    { name: 'Grund', left: 0, top: 0, width: 4, height: 2, blendMode: 'normal', visible: true },
  ])
  // The layer's 51 / 255 = 0.2 times the group's 127.5 / 255 = 0.5 makes 0.1.
  expect(layers[2]!.opacity).toBeCloseTo(0.1, 2)
  expect(layers.map(({ png }) => firstPixel(png)).slice(2)).toEqual([
    [200, 0, 0, 128],
    [1, 2, 3, 255],
  ])
  // Sorted, so the order of the notes is left open. Two layers share the unknown mode but give one
  // note, and the hidden layer's mask and clipping are reported too.
  expect(notes.toSorted()).toEqual([
    'clipping masks are not applied',
    'layer masks are not applied',
    'the blend mode xyz reads as normal',
  ])
})

const PRINT = { mode: 4, profile: makeInkProfile() }

// Inks are stored inverted, so 255 means none: 255 × 128 / 255 = 128 and 128 × 128 / 255 ≈ 64.
// With transparency the white behind is taken out again: at alpha 128 it adds 127, so 200 becomes
// (200 - 127) × 255 / 128 ≈ 145. Further planes count as alpha only when the document says so,
// which is why the grey case and the saved selection stay opaque.
it.each<[string, Parameters<typeof makePsd>[0], number[]]>([
  ['run lengths', { width: 300 }, [10, 20, 30, 255]],
  ['plain bytes', { compression: 0 }, [10, 20, 30, 255]],
  ['grey', { mode: 1, planes: [77, 5] }, [77, 77, 77, 255]],
  ['inks', { mode: 4, planes: [255, 128, 0, 128] }, [128, 64, 0, 255]],
  ['cyan of a profile', { ...PRINT, planes: [0, 255, 255, 255] }, [0, 161, 214, 255]],
  [
    'cyan of a newer profile',
    { ...PRINT, profile: makeInkProfile(4), planes: [0, 255, 255, 255] },
    [0, 161, 214, 255],
  ],
  ['red of a profile', { ...PRINT, planes: [255, 0, 0, 255] }, [211, 0, 0, 255]],
  [
    'transparency, over white',
    { layers: [{}], hasTransparency: true, planes: [255, 127, 200, 128] },
    [255, 0, 145, 128],
  ],
  [
    'transparency in 16 bits',
    { depth: 16, layers: [{}], hasTransparency: true, planes: [255, 127, 200, 128] },
    [255, 0, 145, 128],
  ],
  ['16 bits', { depth: 16 }, [10, 20, 30, 255]],
  // Light itself becomes sRGB.
  ['32 bits', { depth: 32, planes: [55, 0, 255] }, [128, 0, 255, 255]],
  ['a saved selection', { layers: [{}], planes: [1, 2, 3, 0] }, [1, 2, 3, 255]],
])('reads a flattened picture in %s', async (_kind, fixture, pixel) => {
  expect(firstPixel((await readPsd(fixture)).composite)).toEqual(pixel)
})

// Compression 3 is readable at these depths, unlike in the 8-bit documents further down. The
// packing's name serves the test title alone.
it.each([
  [16, 'runs', 1],
  [32, 'runs', 1],
  [16, 'ZIP', 3],
  [32, 'ZIP', 3],
])('reads the layers of documents with %i bits a channel in %s', async (depth, _packing, compression) => {
  const { layers } = await readPsd({ depth, layers: [{ name: 'Sky', rgba: [0, 255, 0, 51], compression }] })
  expect(layers.map(({ name, png }) => [name, firstPixel(png)])).toEqual([['Sky', [0, 255, 0, 51]]])
})

it('names the layers that lose something', async () => {
  // Turns text into block bytes; the `\x01` or `\0` behind a key is its on or off value.
  const tree = (text: string) => new TextEncoder().encode(text)
  const { leftOut } = await readPsd({
    layers: [
      { name: 'Curves', box: [0, 0, 0, 0], blocks: { curv: new Uint8Array(3) } },
      { name: 'Backdrop', box: [0, 0, 0, 0], blocks: { SoCo: new Uint8Array(4) } },
      { name: 'Shape', blocks: { SoCo: new Uint8Array(4), iOpa: new Uint8Array([128, 0, 0, 0]) } },
      { name: 'Glow', blocks: { lfx2: tree('masterFXSwitchbool\x01 enabbool\x01') } },
      { name: 'Glow off', blocks: { lfx2: tree('masterFXSwitchbool\0 enabbool\x01') } },
      { name: 'Shadow', hasMask: true, blocks: { lmfx: tree('enabbool\0 enabbool\x01') } },
      { section: 3, box: [0, 0, 0, 0] },
      {
        name: 'Board',
        section: 1,
        box: [0, 0, 0, 0],
        hasMask: true,
        blocks: { artb: tree('artboardBackgroundTypelong\0\0\0\x01') },
      },
    ],
  })
  // Shape has pixels of its own, so its fill is not missed. Glow off has an enabled effect, but
  // the master switch is off; for Shadow one enabled effect out of two is enough. Comparing as an
  // object leaves the order of the notes open but fixes that of the names.
  expect(Object.fromEntries(leftOut.map(({ note, layers }) => [note, layers]))).toEqual({
    'adjustment layers were left out': ['Curves'],
    'fill layers without pixels were left out': ['Backdrop'],
    'fill opacity is not applied': ['Shape'],
    'layer effects are not applied': ['Glow', 'Shadow'],
    'layer masks are not applied': ['Shadow', 'Board'],
    'artboard backgrounds were left out': ['Board'],
  })
})

it('names the groups that would look different as one', async () => {
  const group = (name: string, blendKey: string, opacity: number, ...inside: PsdFixtureLayer[]) => [
    { section: 3, box: NO_BOX },
    ...inside,
    { section: 1, box: NO_BOX, name, blendKey, opacity },
  ]
  // Left and right halves of the canvas that do not overlap, so fading them one by one looks the
  // same as fading them together.
  const left = { box: [0, 0, 2, 2] } as const satisfies PsdFixtureLayer
  const right = { box: [2, 0, 2, 2] } as const satisfies PsdFixtureLayer
  const { leftOut } = await readPsd({
    layers: [
      ...group('Faded', 'pass', 128, left, {}),
      ...group('Faded side by side', 'norm', 128, left, right, { isHidden: true }),
      ...group('Closed', 'norm', 255, ...group('Open', 'pass', 255, left, { blendKey: 'mul ' })),
      ...group('Around', 'norm', 255, ...group('Burnt', 'idiv', 255, { blendKey: 'mul ' })),
    ],
  })
  // Faded holds two overlapping layers at part opacity. Its neighbour's layers lie side by side,
  // and the hidden one does not count. Closed would keep the multiply layer of the open group
  // within itself, so it is named; Around is not, as its multiply layer lies within Burnt.
  expect(leftOut.map(({ part, layers }) => [part, layers])).toEqual([
    ['groupBlendMode', ['Burnt']],
    ['groupAsOne', ['Closed', 'Faded']],
  ])
})

it('leaves ZIP-compressed layers of 8 bits out and says so once', async () => {
  // Both kinds of ZIP are left out at 8 bits, and the plain layer between them must survive.
  const zipped = [{ name: 'Sky', compression: 2 }, {}, { name: 'Sea', compression: 3 }]
  const { layers, leftOut } = await readPsd({ layers: zipped })
  expect(layers).toHaveLength(1)
  expect(leftOut).toMatchObject([{ note: 'ZIP-compressed layers were left out', layers: ['Sky', 'Sea'] }])
})

// In run-length packing, 129 asks for 128 copies in a row of four bytes, while 0 announces a
// single plain byte and leaves the row short.
it.each([
  ['damaged', 129],
  ['cut off', 0],
])('leaves out a layer with a row that is %s, and reads on', async (_kind, byte) => {
  // A value meant to occur nowhere earlier in the file, since `indexOf` takes the first match and
  // the count before it is overwritten.
  const marked = 137
  const bytes = makePsd({ layers: [{ name: 'Sky' }, { name: 'Torn', rgba: [marked, 0, 0, 255] }, {}] })
  // A row of four equal pixels: a count, and the value behind it.
  bytes[bytes.indexOf(marked) - 1] = byte
  const read = await readPsdDocument(bytes.buffer)
  expect(read).toMatchObject({ ok: true, notes: ['damaged layers were left out'] })
  expect(read.ok && read.layers.map(({ name }) => name)).toEqual(['Layer 1', 'Sky'])
})

const huge = 2 ** 30
// Each case breaks one thing. The 1025 layers are one above the limit and have empty boxes, so
// that their number and not their size is refused. Writing the huge value at byte 52 inflates a
// layer, and at byte 18 the document's width.
it.each<[string, Uint8Array<ArrayBuffer>, string]>([
  ['malformed', new Uint8Array(40), 'This is not a Photoshop document.'],
  ['malformed', makePsd({ layers: [{}] }).slice(0, 90), 'The PSD file ends early.'],
  ['malformed', makePsd().slice(0, -1), 'The PSD file ends early.'],
  ['unsupported', makePsd({ compression: 3 }), 'The PSD’s flattened image is ZIP-compressed.'],
  [
    'unsupported',
    makePsd({ isPictureReal: false, layers: [{ compression: 2 }] }),
    'has no flattened picture, and its layers cannot be read.',
  ],
  ['unsupported', makePsd({ depth: 1 }), 'Only RGB, greyscale and CMYK documents'],
  ['too_many', makePsd({ layers: Array(1025).fill({ box: [0, 0, 0, 0] }) }), 'at most 1024 layers.'],
  ['too_large', withInt32(makePsd({ layers: [{}] }), 52, huge), 'hold more pixels than the reader takes.'],
  ['too_large', withInt32(makePsd(), 18, huge), 'larger than the reader takes.'],
])('refuses a file that is %s', async (code, bytes, message) => {
  const read = await readPsdDocument(bytes.buffer)
  expect(read).toMatchObject({ ok: false, code, message: expect.stringContaining(message) })
})

/**
 * Writes big-endian, the byte order of PSD files, and changes the given array in place. The
 * position counts from the start of the buffer, so the array must begin there.
 */
function withInt32(bytes: Uint8Array<ArrayBuffer>, at: number, value: number): Uint8Array<ArrayBuffer> {
  new DataView(bytes.buffer).setInt32(at, value)
  return bytes
}
