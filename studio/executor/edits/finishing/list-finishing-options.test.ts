/*
 * Tests the list_finishing_options tool through a started run, as a caller would use it, rather
 * than calling its handler directly. Built-in effects are registered once for the suite, and a new
 * editor is opened before each test so that project shaders set in one do not reach the next. A
 * shared helper makes the call and asserts success, leaving each test to look at the options and
 * paging.
 */
import { beforeAll, beforeEach, expect, it } from 'vitest'
import { ShadersStore } from '@/document/core/shaders-store'
import { registerBuiltInEffects } from '@/effects/catalogue'
import { openEditor, startRun } from '../../core/editor-fixture'

interface Options {
  options: Record<string, unknown>[]
  total: number
  nextOffset: number | null
}

beforeAll(registerBuiltInEffects)
beforeEach(() => openEditor())

/**
 * Extra fields are spread last, so a test can override the default limit of 40.
 */
async function list(category: string, fields = {}): Promise<Options> {
  const receipt = await startRun().call('list_finishing_options', { category, limit: 40, ...fields })
  expect(receipt).toMatchObject({ status: 'success' })
  return receipt.data as Options
}

// Each row gives a category, a query and a partial match for the first option found. The query may
// hit any part of an entry, not just its id: diffractionFringe finds the iris setting because the
// name appears in the text of what it accepts. An empty query matches everything.
it.each<[string, string, object]>([
  ['effects', 'gpu-gaussian-blur', { id: 'gpu-gaussian-blur', params: { radius: { type: 'number' } } }],
  ['looks', 'moonlight', { id: 'moonlight' }],
  ['text_motion', 'typewriter', { id: 'typewriter', slot: 'in', durationFrames: 1 }],
  ['text_presets', 'text:typewriter', { durationFrames: expect.any(Number) }],
  ['motion_presets', 'motion:fade-in', { id: 'motion:fade-in', slot: 'in', durationFrames: 15 }],
  ['transition_presets', 'whip', { presentation: expect.any(String), durationFrames: expect.any(Number) }],
  ['transitions', 'blurDissolve', { params: { blur: { default: 1, min: 0, max: 3 } } }],
  ['text_styles', '', { id: expect.any(String), lines: expect.any(Array) }],
  ['fonts', 'inter', { id: 'Inter', weights: expect.any(Array), styles: ['normal'] }],
  ['scene_3d', 'shadowQuality', { accepts: '"low", "medium" or "high"' }],
  ['scene_3d', 'diffractionFringe', { id: 'iris', operation: 'set_camera' }],
  ['audio_effects', 'reverb', { id: 'reverb', params: expect.any(Array) }],
])('lists %s with what an edit needs of them', async (category, query, expected) => {
  const { options, total } = await list(category, { query })
  expect(options[0]).toMatchObject(expected)
  expect(total).toBeGreaterThan(0)
})

it('tells a page at a time where the next one begins', async () => {
  const { total, nextOffset, options } = await list('transitions', { limit: 3 })
  // Three entries from offset 0 end at 3, which is where the next page starts.
  expect([options.length, nextOffset]).toEqual([3, 3])
  // Starting two before the end leaves two entries for a limit of 3, so the page is short and no
  // further offset is given.
  const last = await list('transitions', { limit: 3, offset: total - 2 })
  expect([last.options.length, last.nextOffset]).toEqual([2, null])
})

it('lists the project’s shaders before the library, and one with its source', async () => {
  const shader = {
    id: 'mine',
    name: 'Mine',
    description: '',
    kind: 'transition',
    form: 'function',
    source: 'code',
    space: 'display',
    alpha: 'opaque',
    controls: [],
    inputs: [],
  }
  ShadersStore.getState().setShaders([shader as never])
  const { options } = await list('shaders')
  expect(options[0]).toMatchObject({ id: 'mine', uses: 0 })
  // The project holds just one shader, so the second option is the first from the library. The
  // list omits its source; asking for it by id returns the source.
  const copied = options[1]!
  expect(copied).not.toHaveProperty('source')
  expect((await list('shaders', { shaderId: copied.id })).options).toMatchObject([
    { id: copied.id, source: expect.stringContaining('fn '), license: 'Quobrix Studio' },
  ])
  expect((await list('shaders', { shaderId: 'mine' })).options).toMatchObject([{ source: 'code' }])
  // An unknown id yields an empty list with a successful receipt, since the helper also asserts
  // the status.
  expect((await list('shaders', { shaderId: 'none' })).options).toEqual([])
})
