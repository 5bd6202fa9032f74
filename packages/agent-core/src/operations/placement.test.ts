/*
 * Covers three kinds of placement edits by parsing small literal inputs: sounds on a track, one
 * asset with or without its linked sound, and a list of segments. The inputs hold little beyond
 * the required fields, so a failure points at the field under test.
 */
import { expect, it } from 'vitest'
import { audioPlacementSchema, mediaInsertionSchema, rangeAssemblySchema } from './placement'

const target = { type: 'new' }
const speech = {
  type: 'speech',
  itemId: 'a',
  transcriptVersion: 'a'.repeat(64),
  firstEntryId: 'b',
  lastEntryId: 'c',
}

/**
 * Passes the clips through untyped, so a test can hand in clips that break the rules.
 */
function placeSounds(...clips: object[]) {
  return audioPlacementSchema.safeParse({ expectedRevision: 0, target, clips })
}

it('places each sound at a frame or at a moment of a layer', () => {
  const alignTo = { itemId: 'a' }
  const { data } = placeSounds({ assetId: 'a', atFrame: 0 }, { assetId: 'a', alignTo })
  expect(data?.clips[1]?.alignTo).toEqual({ itemId: 'a', event: 'land', offsetFrames: 0 })

  const message = 'Give each clip exactly one of atFrame or alignTo.'
  // The first clip gives both places and the second gives neither; one parse reports both, each at
  // its own index.
  expect(placeSounds({ assetId: 'a', atFrame: 0, alignTo }, { assetId: 'a' }).error?.issues).toMatchObject([
    { path: ['clips', 0], message },
    { path: ['clips', 1], message },
  ])
})

it('gives a linked sound a track and no sound none', () => {
  const insertion = { assetId: 'a', expectedRevision: 0, mode: 'append', target }
  const takes = (audio: object) => mediaInsertionSchema.safeParse({ ...insertion, audio }).success
  expect([{ mode: 'none' }, { mode: 'linked', target }].every(takes)).toBe(true)
  expect([{ mode: 'none', target }, { mode: 'linked' }].some(takes)).toBe(false)
})

it('assembles segments, not one asset', () => {
  const assembly = { expectedRevision: 0, mode: 'append', target, segments: [speech] }
  // Equality with the input shows that parsing adds no defaults here.
  expect(rangeAssemblySchema.parse(assembly)).toEqual(assembly)
  expect(rangeAssemblySchema.safeParse({ ...assembly, assetId: 'a' }).success).toBe(false)
})
