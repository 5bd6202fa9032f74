/*
 * Checks the writing and reading of scene revisions against a map in memory in place of a
 * workspace folder. Each test starts with an empty map, and `writes` keeps the written paths in
 * order, so a skipped write can be told from a repeated one.
 */
import { beforeEach, expect, it } from 'vitest'
import { makeScene } from './scene-fixture'
import { type ProjectFileAccess, readSceneRevision, writeSceneRevision } from './scene-revisions'

const scene = makeScene({ html: '<h1 id="title">Äpfel</h1>', css: 'h1 { color: red }' })
const assets = [
  { name: 'b.png', mimeType: 'image/png', bytes: Uint8Array.of(1, 2) },
  { name: 'a.png', mimeType: 'image/png', bytes: Uint8Array.of(3) },
]

let files: Map<string, Uint8Array>
let writes: string[]
let access: ProjectFileAccess

beforeEach(() => {
  files = new Map()
  writes = []
  access = {
    read: async (path) => files.get(path.join('/')) ?? null,
    async write(path, bytes) {
      writes.push(path.join('/'))
      files.set(path.join('/'), bytes)
    },
  }
})

it('gives back the scene that it stored, and stores equal files once', async () => {
  const reference = await writeSceneRevision(access, 'film', scene, assets)
  expect(reference).toMatchObject({ projectId: 'film', name: 'Scene', durationFrames: 60 })
  const stored = await readSceneRevision(access, 'film', reference.revision)
  expect(stored.source).toMatchObject(scene)
  expect(stored.assets).toEqual([assets[1], assets[0]])

  writes = []
  // Sorting by name undoes the reversal, so the manifest and its revision come out equal. The
  // content files are found with the right length, which leaves the manifest as the single write.
  const again = await writeSceneRevision(access, 'film', scene, [...assets].reverse())
  expect(again.revision).toBe(reference.revision)
  expect(writes).toEqual([`projects/film/graphics/revisions/${reference.revision}.json`])
})

it('refuses a scene whose files are missing or changed', async () => {
  const { revision } = await writeSceneRevision(access, 'film', scene, assets)
  const whole = new Map(files)
  for (const path of whole.keys()) {
    files = new Map(whole)
    // Valid JSON, so the manifest has to fail by its content and not its syntax; a content file
    // fails by its fingerprint.
    files.set(path, new TextEncoder().encode('{"source":{}}'))
    await expect(readSceneRevision(access, 'film', revision), path).rejects.toThrow()
    files.delete(path)
    await expect(readSceneRevision(access, 'film', revision), path).rejects.toThrow('missing')
  }
  await expect(readSceneRevision(access, '../film', revision)).rejects.toThrow('Invalid OPFS path segment')
})
