/*
 * These tests build small models in memory and follow them through the container reader, the
 * address resolver, the packer and the pairing of picked files. Expected sizes and offsets are
 * written out as numbers, so a change to chunk padding or to the order in which data is packed
 * shows up here first. The last test joins the steps: it pairs loose files, then imports the
 * description with what was found for it.
 */
import { describe, expect, it } from 'vitest'
import { encodeGlb, readGlbContainer } from './glb'
import { collectGltfCompanions } from './gltf-companions'
import { probeImage } from './image-probe'
import type { JsonObject } from './json-fields'
import { triangleGlb, triangleModel } from './model-fixture'
import { resolveModelUri } from './model-uri'
import { packGltfModel } from './pack-gltf'
import { readPickedModel } from './read-model'

/**
 * These 29 bytes are all the picture that the probe needs to report 3 by 2 pixels. The packing
 * test relies on the length too, as its second view must be 29 long.
 */
const PNG = new Uint8Array([
  ...[137, 80, 78, 71, 13, 10, 26, 10, 0, 0, 0, 13, 73, 72, 68, 82],
  ...[0, 0, 0, 3, 0, 0, 0, 2, 8, 6, 0, 0, 0],
])

const text = (doc: JsonObject) => new TextEncoder().encode(JSON.stringify(doc))

describe('binary models', () => {
  it('pads the chunks and reads them back, whatever follows', () => {
    // The JSON text takes 7 bytes and is padded to 8, so the file is 12 + 8 + 8 = 28 bytes without
    // a data chunk.
    expect(encodeGlb({ a: 1 }, null)).toHaveLength(28)
    const glb = encodeGlb({ a: 1 }, new Uint8Array([1, 2, 3]))
    const longer = new Uint8Array([...glb, 9, 9, 9, 9])
    // The reader stops at the length in the header, so the four nines are ignored. The zero after
    // 1, 2, 3 is padding, which comes back as part of the data.
    expect(readGlbContainer(longer)).toEqual({ json: { a: 1 }, bin: new Uint8Array([1, 2, 3, 0]) })
  })

  // Each damage reaches a different check: 19 bytes is one short of the two headers, 60 is less
  // than the length in the header, and the changed bytes 12 and 13 raise the JSON chunk's length
  // past the end.
  it.each<[string, (glb: Uint8Array) => Uint8Array]>([
    ['The file is not a binary glTF (.glb).', (glb) => glb.subarray(0, 19)],
    ['The file is shorter than it says.', (glb) => glb.subarray(0, 60)],
    ['The file ends inside a chunk.', (glb) => glb.with(12, 255).with(13, 255)],
  ])('refuses: %s', (message, damage) => {
    expect(() => readGlbContainer(damage(triangleGlb()))).toThrow(message)
  })
})

describe('resolveModelUri', () => {
  // The last two addresses look harmless until they are decoded, to C:a.png and ../a.png, so the
  // checks have to see the decoded text.
  it.each([
    ['textures/a.png', 'textures/a.png'],
    ['./a%20b.png?x=1', 'a b.png'],
    ['../a.png', null],
    ['/a.png', null],
    ['file:a.png', null],
    ['%43%3Aa.png', null],
    ['%2e%2e%2fa.png', null],
  ])('reads %s as %s', (uri, path) => {
    if (path) expect(resolveModelUri(uri)).toEqual({ kind: 'relative', path })
    else expect(() => resolveModelUri(uri)).toThrow(expect.objectContaining({ code: 'external_uri' }))
  })
})

describe('packGltfModel', () => {
  it('puts buffers and pictures into one file', () => {
    const packed = packGltfModel(
      text({
        asset: { version: '2.0' },
        buffers: [
          { byteLength: 10, uri: 'a.bin' },
          { byteLength: 8, uri: 'data:;base64,AQIDBAUGBwg=' },
        ],
        bufferViews: [{ buffer: 1, byteLength: 4, byteOffset: 2 }],
        images: [{ uri: 'textures/sail.png' }],
      }),
      new Map([
        ['a.bin', new Uint8Array(12)],
        ['textures/sail.png', PNG],
      ]),
    )
    const { json, bin } = readGlbContainer(packed)
    // The second buffer starts at 12, which moves its view from offset 2 to 14. The picture
    // follows at 20, and 20 + 29 = 49 is padded to 52.
    expect(json).toMatchObject({
      buffers: [{ byteLength: 52 }],
      bufferViews: [
        { buffer: 0, byteOffset: 14, byteLength: 4 },
        { buffer: 0, byteOffset: 20, byteLength: 29 },
      ],
      images: [{ bufferView: 1, mimeType: 'image/png' }],
    })
    expect([...bin!.subarray(12, 16)]).toEqual([1, 2, 3, 4])
    expect(probeImage(bin!.subarray(20))).toEqual({ format: 'png', width: 3, height: 2 })
  })

  it('names the file that was not picked', async () => {
    const { doc } = triangleModel({ buffers: [{ byteLength: 44, uri: 'Sail.bin' }] })
    const model = new File([JSON.stringify(doc)], 'sail.gltf')
    expect(await readPickedModel({ model, companions: new Map() })).toMatchObject({
      ok: false,
      message: 'The model needs the file Sail.bin; pick it together with the model.',
    })
  })
})

describe('collectGltfCompanions', () => {
  it('pairs a description with its files and imports them as one', async () => {
    const { doc, bin } = triangleModel({ buffers: [{ byteLength: 44, uri: 'Sail.bin' }] })
    const files = [
      new File([bin as BlobPart], 'sail.BIN'),
      new File([JSON.stringify(doc)], 'Sail.GLTF'),
      new File([], 'other.png'),
    ]
    const { primary, companions } = await collectGltfCompanions(files, (file) => file)
    // The data file is found although its name differs in case, and it is no longer an import of
    // its own. The picture that no description names stays one.
    expect(primary.map(({ name }) => name)).toEqual(['Sail.GLTF', 'other.png'])
    const packed = await readPickedModel({ model: files[1]!, companions: companions.get(files[1]!)! })
    expect(packed).toMatchObject({ ok: true, metadata: { triangles: 1 } })
  })
})
