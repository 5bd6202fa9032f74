/*
 * Checks that withWholeIds replaces shortened layer ids and track names wherever a call may hold
 * them, and leaves other text alone. A last test walks the schemas of all listed tools, so that a
 * new id field without support is noticed.
 */
import { loadTool } from '@quobrix/agent-core/tools/families'
import { capabilityNames } from '@quobrix/agent-core/tools/names'
import { beforeEach, expect, it } from 'vitest'
import { z } from 'zod'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import { withWholeIds } from './call-ids'

/**
 * The cases shorten this id to its first characters, c0ffee.
 */
const LAYER = 'c0ffee00-1111-4222-8333-444455556666'

beforeEach(() => {
  const items = [makeClip(LAYER, 'V1', 0, 10), makeClip('words', 'V1', 10, 20)]
  // Two tracks share the name Twice, so that name points to no single track and must stay as
  // written.
  const tracks = { V2: { name: 'Titles' }, V3: { name: 'Twice' }, V4: { name: 'Twice' } }
  fillTimeline({ items, tracks })
})

// The last case and the one for addText guard the other direction: words that merely look like an
// id, and the id of a layer yet to be made, must not change.
it.each([
  ['a field', { itemId: 'c0ffee' }, { itemId: LAYER }],
  ['a longer start of an id', { itemId: 'c0ffee00-1' }, { itemId: LAYER }],
  ['a list, and whole ids beside it', { itemIds: ['c0ffee', 'words'] }, { itemIds: [LAYER, 'words'] }],
  [
    'a nested record',
    { clips: [{ alignTo: { itemId: 'c0ffee' } }] },
    { clips: [{ alignTo: { itemId: LAYER } }] },
  ],
  ['the inputs of a graphic', { matte: 'c0ffee', beats: null }, { matte: LAYER, beats: null }],
  [
    'the states of a group',
    { layers: { c0ffee: { hidden: true } } },
    { layers: { [LAYER]: { hidden: true } } },
  ],
  ['the inputs of a shader', { inputs: { map: 'c0ffee' } }, { inputs: { map: LAYER } }],
  [
    'an expression',
    { type: 'set_expression', source: 'prop("c0ffee", "x") + 1 // c0ffee' },
    { type: 'set_expression', source: `prop("${LAYER}", "x") + 1 // c0ffee` },
  ],
  ['what a model shows', { baseColorFrom: 'c0ffee' }, { baseColorFrom: LAYER }],
  [
    'the weight of a parent',
    { property: 'rigParent:c0ffee:weight' },
    { property: `rigParent:${LAYER}:weight` },
  ],
  ['an edit of the engine', { op: 'removeItems', ids: ['c0ffee'] }, { op: 'removeItems', ids: [LAYER] }],
  ['no new layer', { op: 'addText', id: 'c0ffee' }, { op: 'addText', id: 'c0ffee' }],
  ['a track', { targetTrackIds: ['T1'] }, { targetTrackIds: ['V1'] }],
  ['a track by its name', { trackId: 'Titles', below: 'Twice' }, { trackId: 'V2', below: 'Twice' }],
  [
    'no words',
    { text: 'c0ffee', label: 'T1', source: 'c0ffee' },
    { text: 'c0ffee', label: 'T1', source: 'c0ffee' },
  ],
])('puts whole ids into %s', (_, args, expected) => {
  expect(withWholeIds(args)).toEqual(expected)
})

/** Ids of what is no layer and no track. */
const OTHER_IDS =
  /^(?:.*(?:asset|preset|scene|effect|shader|keyframe|cue|entry|marker|trigger|word|folder)Ids?|(?:actor|application|blueprint|client|composition|sequence|draft|job|look|model|operation|parent|part|result|sound|state|transition|voice)Id)$/i

it('knows every field with an id that a tool has', async () => {
  const fields = new Set<string>()
  for (const tool of capabilityNames) {
    const { schema } = await loadTool(tool)
    // The replacer serves as a walk through the nested schema, and the text that stringify returns
    // is dropped. Types without a JSON form become any instead of throwing.
    JSON.stringify(z.toJSONSchema(schema, { io: 'input', unrepresentable: 'any' }), (_, value) => {
      for (const field of Object.keys(value?.properties ?? {})) fields.add(field)
      return value
    })
  }
  // A lowercase letter must precede Id, so plain id and ids are not covered here.
  const named = [...fields].filter((field) => /[a-z]Ids?$/.test(field) && !OTHER_IDS.test(field))
  const unresolved = named.filter((field) => {
    // The name does not tell whether a field takes a layer or a track, so both are tried and one
    // match is enough.
    const resolved = [withWholeIds({ [field]: 'c0ffee' })[field], withWholeIds({ [field]: 'T1' })[field]]
    return !resolved.includes(LAYER) && !resolved.includes('V1')
  })
  // Without this, a walk that found no fields would pass, since nothing would be unresolved.
  expect(named.length).toBeGreaterThan(10)
  expect(unresolved).toEqual([])
})
