/*
 * Checks which media ids are gathered from a stored project, over its whole length and within
 * frame ranges. One shared project mixes clips, keyed sources, a model, a sky and a composition
 * that contains itself, which must not make the walk endless.
 */
import { expect, it } from 'vitest'
import type { Project } from '@/document/records'
import { collectMediaIds } from './project-media'

/**
 * The medium's id doubles as the item's, so results can be read as clip names.
 */
const clip = (mediaId: string, from: number, fields: object = {}) => ({
  id: mediaId,
  type: 'video',
  mediaId,
  from,
  durationInFrames: 10,
  ...fields,
})

const project = {
  metadata: { scene3d: { environment: { source: { kind: 'asset', mediaId: 'sky' } } } },
  timeline: {
    items: [
      clip('first', 0),
      clip('captioned', 0, { type: 'text' }),
      { id: 'nest', type: 'composition', compositionId: 'outer', from: 20, durationInFrames: 10 },
      clip('last', 30, { audioSrc: 'media:dub' }),
      {
        id: 'robot',
        type: 'model',
        source: { kind: 'gltf', mediaId: 'robot' },
        from: 30,
        durationInFrames: 1,
      },
    ],
    keyframes: [
      {
        itemId: 'first',
        discreteProperties: [
          { property: 'videoAssetId', keyframes: [{ value: 'keyed' }, { value: 'first' }] },
        ],
      },
      {
        itemId: 'nest',
        discreteProperties: [{ property: 'imageAssetId', keyframes: [{ value: 'unused' }] }],
      },
    ],
    compositions: [
      {
        id: 'outer',
        items: [clip('inner', 500), { id: 'loop', type: 'composition', compositionId: 'outer' }],
      },
    ],
  },
} as Project

it('collects what a render shows, in a range only what plays there', () => {
  const all = collectMediaIds(project)
  expect(all).toEqual(expect.arrayContaining(['first', 'keyed', 'inner', 'last', 'dub', 'robot', 'sky']))
  expect(all).not.toContain('captioned')
  // The key sits on a composition item, which shows no medium of its own.
  expect(all).not.toContain('unused')
  // The first clip covers frames 0 to 9 and the last starts at 30, so neither plays. The inner
  // clip counts despite its start at 500, as a composition is taken whole.
  expect(collectMediaIds(project, { inFrame: 10, outFrame: 30 })).toEqual(['sky', 'inner'])
  // Frame 9 still shows the first clip, while the nest begins at the excluded frame 20.
  expect(collectMediaIds(project, { inFrame: 9, outFrame: 20 })).toEqual(['first', 'keyed', 'sky'])
  expect(collectMediaIds({} as Project)).toEqual([])
})

it('collects both clips of a transition that a range touches', () => {
  const items = [clip('left', 0, { trackId: 'V1' }), clip('right', 10, { trackId: 'V1' })]
  const fade = { id: 'fade', leftClipId: 'left', rightClipId: 'right', durationInFrames: 4, alignment: 0.5 }
  const faded = { timeline: { items, transitions: [fade] } } as Project
  const mediaUntil = (outFrame: number) => collectMediaIds(faded, { outFrame })
  // Four frames centred on the cut at 10 run from 8 to 11. An end of 8 stops before them; an end
  // of 9 includes frame 8 and so needs both clips.
  expect([8, 9].map(mediaUntil)).toEqual([['left'], ['left', 'right']])
})
