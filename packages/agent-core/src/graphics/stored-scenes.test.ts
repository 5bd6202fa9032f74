/*
 * Holds the revision of a stored scene to a fixed value and checks what the schemas for
 * references, manifests and drawn instances refuse. The data is made by hand, with one digit
 * repeated 64 times where a hash is needed. The same manifest is hashed with its fields reversed,
 * with a default left out and with one file changed, to show which differences count.
 */
import { expect, it } from 'vitest'
import {
  type GraphicSceneManifest,
  graphicInstanceSchema,
  graphicSceneManifestSchema,
  graphicSceneReferenceSchema,
  graphicSceneRevision,
} from './stored-scenes'

const hash = (digit: string) => digit.repeat(64)
const head = {
  version: 1 as const,
  kind: 'html' as const,
  name: 'Title',
  width: 640,
  height: 360,
  fps: 30,
  durationFrames: 60,
}
const manifest: GraphicSceneManifest = {
  source: {
    ...head,
    controls: [{ id: 'size', label: 'Size', kind: 'number', default: 1, min: 0, max: 2 }],
    background: 'transparent',
    assets: [],
    fonts: [],
  },
  files: { html: hash('a'), css: hash('b'), javascript: hash('c'), modules: { 'm.js': hash('d') } },
  assets: [{ name: 'a.png', mimeType: 'image/png', hash: hash('e'), size: 3 }],
}

/** The same data with the fields of every record the other way round. */
function reversed(value: unknown): unknown {
  // The order of an array is part of the data, so only the records inside it are turned round.
  if (Array.isArray(value)) return value.map(reversed)
  // Null needs its own test, because its typeof is 'object' too.
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(
    Object.entries(value)
      .reverse()
      .map(([key, field]) => [key, reversed(field)]),
  )
}

it('names a scene by its content, as stored projects do', async () => {
  const revision = await graphicSceneRevision(manifest)
  // The value is pinned because projects already hold revisions: a schema that reorders its fields
  // or gains a default would give the same scene another name.
  expect(revision).toBe('abbe049ffd69e85a7f4b39380598acdd9d5ed450cd3257fcf4e519d2efee13c4')
  expect(await graphicSceneRevision(reversed(manifest) as GraphicSceneManifest)).toBe(revision)
  // Parsing puts the empty list of fonts back before the text is hashed, so leaving it out changes
  // nothing.
  const { fonts, ...source } = manifest.source
  expect(await graphicSceneRevision({ ...manifest, source } as GraphicSceneManifest)).toBe(revision)
  const changed = { ...manifest, files: { ...manifest.files, css: hash('f') } }
  expect(await graphicSceneRevision(changed)).not.toBe(revision)
  // The three page hashes are required, so parsing throws and the promise is rejected before
  // anything is hashed.
  await expect(graphicSceneRevision({ ...manifest, files: {} } as GraphicSceneManifest)).rejects.toThrow()
})

it('keeps page texts out of manifests and references', () => {
  const reference = { ...head, controls: [], projectId: 'film_1', revision: hash('a'), assetIds: [] }
  const refersTo = (fields: object) =>
    graphicSceneReferenceSchema.safeParse({ ...reference, ...fields }).success
  expect(refersTo({ backgroundInput: 'composition' })).toBe(true)
  // In turn: a field that a reference does not have, a dot in the project ID, and a hash in
  // capitals.
  expect([{ html: '' }, { projectId: 'a.b' }, { revision: hash('A') }].filter(refersTo)).toEqual([])
  const source = { ...manifest.source, html: '' }
  expect(graphicSceneManifestSchema.safeParse({ ...manifest, source }).success).toBe(false)
})

it('bounds the files of a drawn instance', () => {
  const instance = {
    version: 1,
    source: { ...head, html: '', css: '', javascript: '', controls: [] },
    values: {},
    sourceHash: hash('a'),
    outputHash: hash('b'),
    rendererVersion: '1',
  }
  expect(graphicInstanceSchema.parse(instance).resourceHashes).toEqual({})
  // Thirteen entries are one more than allowed; the issue falls on the record as a whole, not on
  // its last key.
  const resourceHashes = Object.fromEntries(Array.from({ length: 13 }, (_, index) => [`${index}`, hash('c')]))
  expect(graphicInstanceSchema.safeParse({ ...instance, resourceHashes }).error?.issues).toMatchObject([
    { path: ['resourceHashes'], message: 'Too many graphic resources.' },
  ])
})
