/*
 * Checks the catalogue that agents are given: its order and shape, lookups by name, and a
 * fingerprint that must come out the same in Node and in a minified browser build. The tests run
 * on the real tool records, so a changed record shows up here. The catalogue module caches its
 * list and its manifest, which is why one test loads a new instance of it.
 */
import { createHash } from 'node:crypto'
import { fileURLToPath } from 'node:url'
import { runInNewContext } from 'node:vm'
import { build, type Rolldown } from 'vite'
import { afterEach, expect, it, vi } from 'vitest'
import {
  type CapabilityEntry,
  getCapabilityCatalog,
  getCapabilityInfo,
  getCapabilityManifest,
} from './catalogue'
import { capabilityNames, effectOf, type ToolName } from './names'

afterEach(() => {
  vi.restoreAllMocks()
  // Makes the next dynamic import evaluate the catalogue anew, with empty caches. The functions
  // imported at the top keep their first instance.
  vi.resetModules()
})

it('lists every tool with its argument schema', () => {
  const catalog = getCapabilityCatalog()
  expect(catalog.map(({ name }) => name)).toEqual(capabilityNames)
  for (const entry of catalog) {
    // Compares the order of the keys too, because the fingerprint is taken over the serialised
    // entries.
    expect(Object.keys(entry)).toEqual(['name', 'title', 'effect', 'description', 'inputSchema'])
    expect(entry.effect, entry.name).toBe(effectOf(entry.name))
    expect(entry.inputSchema, entry.name).toMatchObject({ type: 'object', additionalProperties: false })
  }
  // Identity, not equality: later calls must return the cached array.
  expect(getCapabilityCatalog()).toBe(catalog)
})

it('publishes what a caller may leave out, and equal places of a tuple as a list', () => {
  const { properties, required } = entryOf('matte_box').inputSchema
  expect(required).toEqual(['expectedRevision', 'itemId', 'box'])
  expect(properties?.cutOut).toEqual({ type: 'boolean', default: true })
  expect(properties?.box).toMatchObject({ items: { type: 'number' }, minItems: 4, maxItems: 4 })
})

it('knows its own tools only', () => {
  expect(getCapabilityInfo('seek_to')).toEqual({
    title: 'Move playhead',
    effect: 'navigate',
    description: 'Moves the playhead to a timeline frame.',
  })
  // 'constructor' would be found on the prototype of a plain object if the lookup didn't ask for
  // own keys.
  for (const name of ['constructor', 'Seek_to', 'seek_to ']) expect(getCapabilityInfo(name)).toBeUndefined()
})

it('fingerprints the whole catalogue', async () => {
  // Serialises everything in one go, while the manifest joins entries that were serialised one by
  // one; both must give the same text.
  const text = JSON.stringify({ version: 1, catalog: getCapabilityCatalog() })
  const manifest = await getCapabilityManifest()
  expect(manifest.fingerprint).toBe(createHash('sha256').update(text).digest('hex'))
  expect(manifest.tools).toEqual(getCapabilityCatalog().map(({ name }) => name))
})

it('tries again after a failed digest', async () => {
  // The shared instance already holds a manifest from the test before, so it would never reach the
  // failing digest.
  const { getCapabilityManifest } = await import('./catalogue')
  vi.spyOn(crypto.subtle, 'digest').mockRejectedValueOnce(new Error('no digest'))
  await expect(getCapabilityManifest()).rejects.toThrow('no digest')
  await expect(getCapabilityManifest()).resolves.toMatchObject({ version: 1 })
})

it('has the same fingerprint in a minified build without anything of Node', { timeout: 30_000 }, async () => {
  const [output] = (await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      write: false,
      minify: true,
      lib: {
        entry: fileURLToPath(new URL('./catalogue.ts', import.meta.url)),
        formats: ['iife'],
        name: 'page',
      },
    },
  })) as Rolldown.RolldownOutput[]
  // The only globals handed to the bundle besides the language's own; code that needs `process` or
  // `Buffer` fails here.
  const page = { crypto, setTimeout, TextEncoder, URL }
  const manifest = await runInNewContext(`${output?.output[0].code}; page.getCapabilityManifest()`, page)
  expect(manifest.fingerprint).toBe((await getCapabilityManifest()).fingerprint)
})

function entryOf(name: ToolName): CapabilityEntry {
  return getCapabilityCatalog().find((entry) => entry.name === name)!
}
