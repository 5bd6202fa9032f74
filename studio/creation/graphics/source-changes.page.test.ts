/*
 * Follows what happens when the source of a graphic changes: text edits are applied or refused,
 * the parts of the new page are read, and a person's overrides are carried over to it. It also
 * covers the hash that tells equal graphics apart from different ones, and the retiming of story
 * beats. The cases are independent, and small fixtures make the expected frames and values easy to
 * work out by hand.
 */
import type { GraphicSourceEdits } from '@quobrix/agent-core/graphics/records'
import { describe, expect, it } from 'vitest'
import { makeScene } from '@/storage/workspace/scene-fixture'
import { graphicInstanceHash } from './instance-hash'
import { rebaseGraphicOverrides } from './override-rebase'
import { buildBeatRetime, lookupSceneBeats } from './scene-beats'
import { readGraphicParts } from './scene-parts'
import { applyGraphicSourceEdits } from './source-edits'

describe('an edit of the source', () => {
  const scene = makeScene({ html: 'aaa bb', modules: { 'a.js': 'let a' } })
  // "aa" stands in "aaa" at 0 and again at 1, so overlapping matches count as two.
  it.each<[string, GraphicSourceEdits, string]>([
    ['that overlaps itself', [{ field: 'html', find: 'aa', replace: '' }], 'must match exactly once'],
    ['without its text', [{ field: 'css', find: 'x', replace: '' }], 'The css edit must match'],
    [
      'of no module',
      [{ field: 'module', module: 'b.js', find: 'x', replace: '' }],
      'source module does not exist',
    ],
  ])('%s is refused', (_, edits, message) => {
    expect(() => applyGraphicSourceEdits(scene, edits)).toThrow(message)
  })

  it('sees what the one before it wrote', () => {
    // The second edit finds "cc" only because the first wrote it. "$&" must arrive literally,
    // which shows that the replacement isn't read as a pattern.
    const edits: GraphicSourceEdits = [
      { field: 'html', find: 'bb', replace: 'cc $&' },
      { field: 'html', find: 'cc', replace: 'dd' },
      { field: 'module', module: 'a.js', find: 'a', replace: 'b' },
    ]
    expect(applyGraphicSourceEdits(scene, edits)).toMatchObject({
      html: 'aaa dd $&',
      modules: { 'a.js': 'let b' },
    })
    // The edits work on a copy, so the scene passed in keeps its text.
    expect(scene.html).toBe('aaa bb')
  })
})

it('reads the parts of a page', () => {
  // The commented-out paragraph and the style are no parts. The second "title" is dropped in
  // favour of the first, and white space in a text collapses to single spaces.
  const html = `<!-- <p id="no"></p> --><style id="look"></style><h1 data-part="title"> Salt &amp;
    sand </h1><div id="lowerThird"><b id="name" aria-label="Who">Ann</b></div><i id="title">Twice</i>`
  // "lowerThird" holds an element, so it has a label made from its id but no text.
  expect(readGraphicParts(html)).toEqual([
    { id: 'title', label: 'Title', text: 'Salt & sand' },
    { id: 'lowerThird', label: 'Lower third' },
    { id: 'name', label: 'Who', text: 'Ann' },
  ])
})

it("carries a person's changes over to another version, and tells what is lost", () => {
  const beat = (id: string, frame: number) => ({ id, frame, title: id, action: id })
  const color = { id: 'color', label: 'Colour', kind: 'color' as const, default: '#000000' }
  const size = { id: 'size', label: 'Size', kind: 'number' as const, default: 5, min: 0, max: 9 }
  // A maximum of 99 makes the value 50 fit this version, while the next one ends at 9.
  const previous = makeScene({
    html: '<p id="title">Hello</p><p id="gone">Bye</p><p id="note">Old</p>',
    storyboard: [beat('a', 2), beat('b', 8)],
    controls: [color, { ...size, max: 99 }],
  })
  const next = makeScene({
    html: '<p id="headline">Hello</p><p id="note">New</p>',
    storyboard: [beat('a', 3), beat('b', 9)],
    controls: [color, size],
  })
  // Each override meets a different fate: "title" has to be found under a new id, "gone" has no
  // successor, "note" has new copy in the scene, and "old" is declared in neither version.
  const rebased = rebaseGraphicOverrides({
    previous,
    next,
    values: { color: '#ff0000', size: 50 },
    overrides: {
      parts: { title: { x: 4 }, gone: { hidden: true }, note: { text: 'Mine' } },
      editedControls: ['color', 'size', 'old'],
      retime: [
        { id: 'a', from: 2, to: 10 },
        { id: 'b', from: 8, to: 5 },
      ],
    },
  })
  // "title" moves to "headline", which has the same words. Size 50 falls back to the default 5.
  // Beat "a" now starts from 3 and keeps its target 10; "b" would land at 5, before "a", so its
  // move is dropped.
  expect(rebased).toEqual({
    values: { color: '#ff0000', size: 5 },
    overrides: {
      parts: { headline: { x: 4 }, note: { text: 'Mine' } },
      editedControls: ['color'],
      retime: [{ id: 'a', from: 3, to: 10 }],
    },
    report: {
      kept: ['control:color', 'part:headline', 'part:note', 'beat:a'],
      dropped: [
        { target: 'control:size', reason: 'the value no longer fits it' },
        { target: 'control:old', reason: 'the control is no longer declared' },
        { target: 'part:gone', reason: 'the part is no longer in the scene' },
        { target: 'beat:b', reason: 'the beats changed order' },
      ],
      conflicts: [
        { target: 'part:title', note: 'now on part headline' },
        { target: 'part:note', note: 'kept the person’s words over the scene’s new copy' },
      ],
    },
  })
})

it('knows graphics that look the same, whichever media they came from', async () => {
  const scene = (assetId: string) => makeScene({ assets: [{ name: 'a.png', assetId }] })
  const hash = await graphicInstanceHash(scene('one'), { a: 1, b: 2 }, {})
  // Neither the asset's id nor the order of the value keys may change the hash; the file name is
  // the same in both scenes.
  expect(await graphicInstanceHash(scene('two'), { b: 2, a: 1 }, {})).toBe(hash)
  expect(await graphicInstanceHash(scene('one'), { a: 1, b: 3 }, {})).not.toBe(hash)
})

it('moves beats that no marker holds, in their order', () => {
  const clip = { scene: { durationFrames: 60 } } as Parameters<typeof buildBeatRetime>[0]
  const beats = [
    { id: 'a', frame: 10 },
    { id: 'b', frame: 30 },
  ]
  // Only "a" is moved. "b" follows in proportion between "a" and the end at 60: 20 + (30 - 10) /
  // (60 - 10) * (60 - 20) = 36.
  const retime = buildBeatRetime(clip, beats, { a: 20 }, [])
  expect(lookupSceneBeats(clip.scene, beats, { retime })).toEqual([
    { id: 'a', frame: 10, at: 20 },
    { id: 'b', frame: 30, at: 36 },
  ])
  // Moving "a" back to its own frame leaves nothing to retime, so the result is undefined rather
  // than a list.
  expect(buildBeatRetime({ ...clip, retime }, beats, { a: 10 }, [])).toBeUndefined()
  // A beat held by a marker can't be moved by hand.
  const held = [{ beat: 'a', sceneFrame: 10, marker: 5 }]
  expect(() => buildBeatRetime(clip, beats, { a: 20 }, held)).toThrow('lands on its marker at frame 5')
  // When both requested places cross, the later beat keeps its frame 35 and the earlier one gives
  // way to 34.
  expect(buildBeatRetime(clip, beats, { a: 40, b: 35 }, [])).toMatchObject([{ to: 34 }, { to: 35 }])
  const three = [0, 10, 20].map((frame) => ({ id: `at${frame}`, frame }))
  // "at10" wasn't asked to move, but has to make room and lands one frame before 5.
  expect(buildBeatRetime(clip, three, { at20: 5 }, [])).toMatchObject([{ id: 'at10', to: 4 }, { to: 5 }])
  // Two beats come before "at20", and below frame 1 there is just frame 0 for them.
  expect(() => buildBeatRetime(clip, three, { at20: 1 }, [])).toThrow('has no room')
})
