/*
 * Runs the motion checks on small timelines and compares the findings as short strings of code,
 * layer id and frame. `layer` and `keyed` build items and their keys, while `found` drives the
 * generator to its end and keeps the order in which findings are returned, so the expected lists
 * test the sorting too. The tables hold cases that share one way of judging, and the last group
 * holds timelines that must give no finding at all.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { describe, expect, it } from 'vitest'
import { makeCrossfade } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, Keyframe, TimelineItem } from '@/document/records'
import type { ReviewTimeline } from '../../records'
import { makeComposition, makeLayer, makeView } from '../../review-fixture'
import { runMotionChecks } from './motion-checks'
import type { MotionCheckOptions } from './records'

/**
 * Frames count from the start of the layer, not of the timeline.
 */
type Lane = [property: string, ...keys: [frame: number, value: number][]]

const FADED = { fadeIn: 0.5, fadeOut: 0.5 }
/**
 * Fills the canvas, which a shape must do to count as a background.
 */
const FULL = { transform: { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 } }

/**
 * Easing is linear, so the value at a frame between two keys can be worked out by hand. Without
 * lanes it gives a record with no properties, which the wiggle cases build on.
 */
function keyed(itemId: string, ...lanes: Lane[]): ItemKeyframes {
  return {
    itemId,
    properties: lanes.map(([property, ...keys]) => ({
      property,
      keyframes: keys.map(([frame, value]): Keyframe => ({ id: `${frame}`, frame, value, easing: 'linear' })),
    })),
  }
}

/**
 * `end` is the frame behind the last one: 30 and 90 give a duration of 60. Each layer has a track
 * named after it unless `fields` sets another, since the fields are spread last.
 */
function layer(id: string, from: number, end: number, fields: object = {}): TimelineItem {
  return makeLayer(id, 'shape', { trackId: id, from, durationInFrames: end - from, ...fields })
}

function found(
  items: TimelineItem[],
  fields: Partial<ReviewTimeline> = {},
  options?: MotionCheckOptions,
): string[] {
  // Only absent parts are dropped, so frame 0 still shows. A finding about the whole picture has
  // no layer id and reads like `hard_cut 60`.
  return runAtOnce(runMotionChecks(makeView(items, fields), options)).map(({ code, itemId, frame }) =>
    [code, itemId, frame].filter((part) => part !== undefined).join(' '),
  )
}

describe('cuts and pops', () => {
  // With this layer on screen throughout, another one that comes or goes is told as a pop and not
  // as a hard cut.
  const hold = layer('hold', 0, 200)

  // Each row gives a name, the layers, further fields of the view and the expected findings. In
  // the sliding case the layer arrives over its first 12 frames and has shrunk to nothing at 59,
  // its last frame, so neither edge is a pop. In the cover case `a` ends at 60 beneath a lid that
  // has been there since 20, so its end goes unseen.
  it.each<[string, TimelineItem[], Partial<ReviewTimeline>, string[]]>([
    ['one layer after another', [layer('a', 0, 60), layer('b', 60, 200, FADED)], {}, ['hard_cut 60']],
    [
      'a transition between them',
      [layer('a', 0, 60, { trackId: 'V' }), layer('b', 60, 200, { trackId: 'V' })],
      { transitions: [makeCrossfade('a', 'b')] },
      [],
    ],
    ['a layer in the middle', [hold, layer('a', 30, 90)], {}, ['pops_in a 30', 'pops_out a 90']],
    ['one that fades', [hold, layer('a', 30, 90, FADED)], {}, []],
    [
      'one that slides in and shrinks away',
      [hold, layer('a', 30, 90)],
      { keyframes: [keyed('a', ['x', [0, -100], [12, 0]], ['layerScale', [50, 1], [59, 0]])] },
      [],
    ],
    [
      'one that goes under a cover',
      [
        layer('a', 0, 60),
        layer('lid', 20, 200, { ...FADED, trackId: 'top', fillColor: '#112233', shapeType: 'rectangle' }),
      ],
      { tracks: undefined },
      [],
    ],
    ['shots', [makeLayer('a', 'video'), makeLayer('b', 'video', { from: 60, durationInFrames: 60 })], {}, []],
    ['guides', [hold, layer('a', 30, 90, { trackId: 'guide' })], { tracks: undefined }, []],
  ])('judges %s', (_, items, { tracks: _none, ...fields }, codes) => {
    // A first view is built just to get the tracks that belong to these layers. They are then
    // marked by id: `guide` becomes a guide track, and `top` gets an order that puts the lid above
    // the other layer. A row's own `tracks` value is thrown away.
    const view = makeView([...items])
    const tracks = view.tracks.map((track) => ({
      ...track,
      ...(track.id === 'guide' && { guide: true }),
      ...(track.id === 'top' && { order: -1 }),
    }))
    expect(found(items, { ...fields, tracks })).toEqual(codes)
  })

  it('gathers many layers that pop at once', () => {
    // All six start at frame 30, which the message gives as 1.00 s. They are gathered in one
    // finding that names five and shortens the rest to an ellipsis.
    const words = Array.from({ length: 6 }, (_, index) => layer(`w${index}`, 30, 200, { fadeOut: 1 }))
    const [finding] = runAtOnce(runMotionChecks(makeView([hold, ...words])))
    expect(finding?.message).toMatch(/^6 layers \(w0, w1, w2, w3, w4, …\) appear at 1.00 s with no entrance/)
  })

  it('asks the parent that a layer comes in with, and ends at parents that follow each other', () => {
    const box = { x: 0, y: 0, width: 100, height: 50, rotation: 0, opacity: 1 }
    const bound = { childLocalReference: box, childWorldReference: box, parentReference: box }
    const follows = (parentItemId: string) => ({ transformParent: { parentItemId, ...bound } })
    // The child starts two frames after its parent, whose fade counts as the entrance of both.
    expect(found([hold, layer('p', 30, 200, FADED), layer('c', 32, 200, follows('p'))])).toEqual([])
    // Each layer names the other as its parent. The search for an entrance must still end, and as
    // neither has one, both are reported.
    const loop = [hold, layer('p', 30, 200, follows('c')), layer('c', 30, 200, follows('p'))]
    expect(found(loop)).toEqual(['pops_in p 30', 'pops_in c 30'])
  })

  it('lets a nested composition begin and end with what surrounds it', () => {
    // Both layers start at 0 and `a` ends at the end frame, so these three edges are joined to the
    // surrounding timeline. `b` stops at 30, inside the composition, and has a fade of its own
    // there.
    const items = [layer('a', 0, 60), layer('b', 0, 30, { fadeOut: 0.3 })]
    expect(found(items, {}, { nested: true, endFrame: 60 })).toEqual([])
  })
})

describe('single layers', () => {
  // The layer starts at 0, so its own frames are also those of the timeline. The swinging landing
  // passes its resting place twice, to 20 and then to -8, while the accepted one passes it once.
  // The restless move runs from 20 to 119, the last frame of the layer, and so never comes to
  // rest.
  it.each<[string, Lane[], string[]]>([
    ['an opacity that jumps', [['opacity', [10, 1], [12, 0], [30, 0], [32, 1]]], ['opacity_snap a 10']],
    [
      'one that jumps on the way in',
      [
        ['opacity', [0, 0], [2, 1]],
        ['x', [0, -200], [4, 0]],
      ],
      [],
    ],
    ['a landing that swings', [['y', [0, -90], [10, 20], [16, -8], [22, 0]]], ['settle_oscillation a 0']],
    ['a landing that overshoots once', [['y', [0, -90], [10, 20], [16, 0]]], []],
    ['a move that is not over', [['x', [20, 0], [119, 90]]], ['restless_motion a 20']],
  ])('judges %s', (_, lanes, codes) => {
    expect(found([layer('a', 0, 120)], { keyframes: [keyed('a', ...lanes)] })).toEqual(codes)
  })

  it('lets a preset flash that is made to', () => {
    const track = keyed('a', ['opacity', [10, 1], [12, 0], [20, 1]])
    // Puts the same source on each key, so the two calls differ in the preset id alone. The drop
    // from 1 to 0 within two frames is accepted from the flash and reported from the pulse.
    const from = (presetId: string) => {
      const source = { applicationId: 'one', presetId }
      const properties = track.properties.map((lane) => ({
        ...lane,
        keyframes: lane.keyframes.map((key) => ({ ...key, source })),
      }))
      return found([layer('a', 0, 120)], { keyframes: [{ ...track, properties }] })
    }
    expect(from('motion:flash')).toEqual([])
    expect(from('motion:pulse')).toEqual(['opacity_snap a 10'])
  })

  it('names the properties that set a text anew at each frame', () => {
    const text = makeLayer('a', 'text', { text: 'Hello' })
    const keyframes = [keyed('a', ['fontSize', [0, 40], [10, 60]])]
    const [finding] = runAtOnce(runMotionChecks(makeView([text], { keyframes })))
    expect(finding?.message).toMatch(/^fontSize is keyed on text/)
  })

  it.each([
    ['x', 2, []],
    ['x', 20, ['restless_motion a 0']],
    ['rotation', 10, ['restless_motion a 0']],
  ])('weighs a wiggle on %s by %d', (targetProperty, amplitude, codes) => {
    // The cast allows an object with just the fields that matter here. A wiggle moves the layer
    // without any keys, so it is weighed by its amplitude: 2 on `x` passes, 20 does not.
    const wiggle = { id: 'w', type: 'wiggle', enabled: true, targetProperty, amplitude } as never
    const keyframes = [{ ...keyed('a'), behaviours: [wiggle] }]
    expect(found([layer('a', 0, 120)], { keyframes })).toEqual(codes)
  })
})

describe('layers together', () => {
  const three = ['a', 'b', 'c'].map((id) => layer(id, 0, 90))

  it('finds layers that cross each other', () => {
    // One layer goes left and one goes up; the third, added below, goes right during the same 20
    // frames.
    const crossing = [keyed('a', ['x', [10, 0], [30, -150]]), keyed('b', ['y', [10, 0], [30, -150]])]
    const apart = [...crossing, keyed('c', ['x', [10, 0], [30, 150]])]
    expect(found(three, { keyframes: apart })).toEqual(['restless_motion 10'])
    // The same distance and timing in one shared direction is no crossing.
    const staggered = ['a', 'b', 'c'].map((id) => keyed(id, ['x', [10, 0], [30, 150]]))
    expect(found(three, { keyframes: staggered })).toEqual([])
  })

  it('finds layers that drift at once', () => {
    const keyframes = ['a', 'b'].map((id) => keyed(id, ['x', [0, 0], [89, 60]]))
    // Each layer moves until its last frame and is reported by itself, then both together without
    // a layer id. All three have frame 0, so they stay in the order in which the checks ran.
    expect(found(three, { keyframes })).toEqual([
      'restless_motion a 0',
      'restless_motion b 0',
      'restless_motion 0',
    ])
  })
})

describe('the timing of a whole video', () => {
  // The timing checks run only with `wholeVideo`, which the groups above leave out.
  const judge = (
    items: TimelineItem[],
    fields?: Partial<ReviewTimeline>,
    kind: MotionCheckOptions['kind'] = 'social',
  ) => found(items, fields, { wholeVideo: true, kind })
  const background = layer('back', 0, 240, { ...FULL, fillColor: '#112233' })

  // A new layer or sound counts as a beat: one after 70 frames is in time, one after 90 is too
  // late, and the finding names the frame where the wait began. In the row with the background,
  // `a` is gone at 60 and `b` comes at 100, so only the background shows between them. The fade of
  // `b` lasts one second, 30 frames, and the final hold therefore starts at 130.
  it.each<[string, TimelineItem[], string[]]>([
    ['a still picture', [layer('a', 0, 240)], ['long_final_hold 0']],
    ['a beat in time', [layer('a', 0, 150), layer('b', 70, 150, FADED)], []],
    ['a beat too late', [layer('a', 0, 180), layer('b', 90, 180, FADED)], ['dead_air 0']],
    ['a sound in time', [layer('a', 0, 150), makeLayer('s', 'audio', { trackId: 'A', from: 70 })], []],
    ['a shot', [makeLayer('a', 'video', { durationInFrames: 400 })], []],
    [
      'nothing between two beats',
      [background, layer('a', 0, 60, FADED), layer('b', 100, 240, { fadeIn: 1 })],
      ['background_only 60', 'long_final_hold 130'],
    ],
    [
      'a white frame',
      [
        makeLayer('a', 'video', { durationInFrames: 90 }),
        layer('b', 30, 33, { ...FULL, fillColor: '#ffffff' }),
      ],
      ['flash b 30'],
    ],
  ])('judges %s', (_, items, codes) => {
    expect(judge(items)).toEqual(codes)
  })

  it('follows compound clips at their speed', () => {
    const inner = makeComposition('c', [layer('in', 0, 300, { trackId: 'V1' })], { durationInFrames: 300 })
    // At double speed the inner keys at 140 and 160 play at 70 and 80 of the clip, which splits
    // its 150 frames into two short waits. At half speed the first of them would play at 280,
    // behind the end of the clip, so nothing is seen to move.
    inner.keyframes = [keyed('in', ['x', [140, 0], [160, 90]])]
    const clip = makeLayer('clip', 'composition', { compositionId: 'c', speed: 2, durationInFrames: 150 })
    expect(judge([clip], { compositionById: new Map([['c', inner]]) })).toEqual([])
    expect(
      judge([{ ...clip, speed: 0.5 } as TimelineItem], { compositionById: new Map([['c', inner]]) }),
    ).toEqual(['long_final_hold 0'])
  })

  it('gives an explainer more time', () => {
    // The wait of 115 frames lies between what the two kinds of video allow.
    const items = [layer('a', 0, 180), layer('b', 115, 180, FADED)]
    expect(judge(items, {}, 'explainer')).toEqual([])
    expect(judge(items)).toEqual(['dead_air 0'])
  })
})

describe('good films give nothing', () => {
  const box = { x: 0, y: 0, width: 320, height: 180, rotation: 0, opacity: 1 }
  const bond = { childLocalReference: box, childWorldReference: box, parentReference: box }
  const inGroup = { transformParent: { parentItemId: 'lower', ...bond } }

  // The pushes last until the final frame of each photo, which is no unrest in a picture that
  // fills the frame. In the interview the takes cut straight from one to the other, the bar and
  // the name fade while their group has no fade itself, and the caption comes and goes without
  // one.
  it.each<[string, TimelineItem[], Partial<ReviewTimeline>]>([
    [
      'a slide show with slow pushes',
      [0, 90, 180].map((from, index) =>
        makeLayer(`photo-${index}`, 'image', { ...FULL, from, durationInFrames: 90 }),
      ),
      {
        keyframes: [0, 1, 2].map((index) => keyed(`photo-${index}`, ['layerScale', [0, 1], [89, 1.1]])),
        transitions: [makeCrossfade('photo-0', 'photo-1'), makeCrossfade('photo-1', 'photo-2')],
      },
    ],
    [
      'an interview with a name and captions',
      [
        makeLayer('take-1', 'video', { ...FULL, durationInFrames: 200 }),
        makeLayer('take-2', 'video', { ...FULL, from: 200, durationInFrames: 200 }),
        makeLayer('lower', 'controller', {
          controllerKind: 'group',
          trackId: 'V2',
          from: 30,
          durationInFrames: 90,
        }),
        layer('bar', 30, 120, { ...FADED, ...inGroup }),
        makeLayer('name', 'text', {
          ...FADED,
          ...inGroup,
          trackId: 'V3',
          text: 'Ada',
          from: 30,
          durationInFrames: 90,
        }),
        makeLayer('line', 'text', {
          trackId: 'V4',
          textRole: 'caption',
          text: 'So',
          from: 60,
          durationInFrames: 40,
        }),
      ],
      {},
    ],
  ])('%s', (_, items, fields) => {
    expect(found(items, fields, { wholeVideo: true, kind: 'promo' })).toEqual([])
  })

  it('beats that animate inside, under a slow push', () => {
    const beat = (id: string) => {
      const inner = makeComposition(id, [layer('back', 0, 80, FULL), layer('words', 0, 80, FADED)])
      return { ...inner, durationInFrames: 80 }
    }
    // The clips follow each other at frame 80 with no transition, and only the first is pushed;
    // the fades are inside, on the words.
    const clips = ['one', 'two'].map((id, index) =>
      makeLayer(id, 'composition', { ...FULL, compositionId: id, from: index * 80, durationInFrames: 80 }),
    )
    const compositionById = new Map(['one', 'two'].map((id) => [id, beat(id)]))
    const keyframes = [keyed('one', ['layerScale', [0, 1], [79, 1.1]])]
    expect(found(clips, { compositionById, keyframes }, { wholeVideo: true, kind: 'promo' })).toEqual([])
  })
})
