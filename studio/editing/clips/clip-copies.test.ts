/*
 * Checks that copied clips carry their markers, keys, ownership and group states along under new
 * ids, that taken clips keep their timing at another frame rate, and that moves keep a sound's
 * alignment up to date. The tests fill the stores with a small timeline, run an operation on it
 * and read the stores again. Copies go through takeClips and addCopies inside one history command,
 * while the frame rate tests look at the converted records and add nothing to the timeline.
 */
import { beforeEach, describe, expect, it } from 'vitest'
import { splitClip } from '@/document/core/clip-pieces'
import { HistoryStore, runHistoryCommand } from '@/document/core/history'
import type { ItemPatch } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { sourceOrigin } from '@/document/core/linked-clips'
import { addMarker, attachMarkerTrigger } from '@/document/core/marker-commands'
import { MarkersStore } from '@/document/core/markers-store'
import { fillTimeline, makeClip, makeCrossfade } from '@/document/core/timeline-fixture'
import { TransitionsStore } from '@/document/core/transitions-store'
import type { ItemKeyframes, TimelineItem } from '@/document/records'
import { addCopies, clipsAtFrameRate, takeClips } from './clip-copies'
import { moveItems } from './move'

/**
 * Reads the store anew at each call, so it shows the clip as the last command left it; a clip
 * taken from an earlier call does not follow later changes.
 */
const itemOf = (id: string) => ItemsStore.getState().itemById.get(id)!

/**
 * The places are built in the order of the ids because addCopies pairs clips and places by
 * position. Ids given here must be distinct and exist, or the two lists would differ in length.
 */
function copyBy(frames: number, ...ids: string[]): TimelineItem[] {
  const places = ids.map((id) => ({ from: itemOf(id).from + frames, trackId: itemOf(id).trackId }))
  return runHistoryCommand('DUPLICATE_ITEMS', () => addCopies(takeClips(ids), places))
}

const keyAt = (frame: number, id = 'key') => ({ id, frame, value: 1, easing: 'linear' }) as const

describe('copies', () => {
  it('bring the markers of their clips, which set the same off on them', () => {
    fillTimeline({ items: [makeClip('shot', 'V1', 0, 50), makeClip('other', 'V2', 0, 50)] })
    const markerId = addMarker(20, undefined, 'Hit', { clipId: 'shot' })
    // One marker sets something off on both clips, but just one of them is copied below.
    for (const itemId of ['shot', 'other']) attachMarkerTrigger(markerId, { kind: 'zoom', itemId, scale: 2 })
    const [copy] = copyBy(100, 'shot')
    const [original, copied] = MarkersStore.getState().markers
    expect(original).toMatchObject({ frame: 20, clipId: 'shot' })
    expect(copied).toMatchObject({
      frame: 120,
      clipId: copy!.id,
      label: 'Hit',
      triggers: [{ kind: 'zoom', itemId: copy!.id, scale: 2 }],
    })
    // The trigger on 'other' stays with the original marker alone, as 'other' has no copy that it
    // could point to.
    expect(copied!.triggers).toHaveLength(1)
  })

  it('are silent pictures where their sound lies in a clip that was left', () => {
    const linked = { linkedGroupId: 'pair' }
    fillTimeline({ items: [makeClip('shot', 'V1', 0, 50, linked), makeClip('sound', 'A1', 0, 50, linked)] })
    expect(copyBy(100, 'shot')[0]!.embeddedAudioMuted).toBe(true)
    // With the sound copied too, the picture needs no muting, and the field is absent rather than
    // false.
    expect(copyBy(200, 'shot', 'sound')[0]).not.toHaveProperty('embeddedAudioMuted')
  })

  it('follow each other where an expression names them', () => {
    const expression = (source: string) =>
      ({ type: 'expression', targetProperty: 'x', source, enabled: true }) as const
    fillTimeline({
      items: [makeClip('ball', 'V1', 0, 50, { label: 'Ball' }), makeClip('tail', 'V2', 0, 50)],
      keyframes: [
        {
          itemId: 'tail',
          properties: [],
          expressions: [
            expression('thisComp.layer("Ball").position[0] + comp("Other").layer("Ball").position[0]'),
          ],
        },
      ],
    })
    // A shift of 0 lays the copies over the same frames as their originals, so the label is what
    // tells the two balls apart.
    const [ball, tail] = copyBy(0, 'ball', 'tail')
    // 'tail' is named by no expression and keeps its label, although its original still has the
    // same one.
    expect([ball!.label, tail!.label]).toEqual(['Ball 2', 'tail'])
    // The read through comp("Other") means a layer of another composition, so it must keep the old
    // label while the read in the same composition follows the copy.
    expect(KeyframesStore.getState().getKeyframesForItem(tail!.id)!.expressions![0]!.source).toBe(
      'thisComp.layer("Ball 2").position[0] + comp("Other").layer("Ball").position[0]',
    )
  })

  it('know which of their keys a person set', () => {
    // The key 'agent' stands both in the lane and in the agent's own animation below; the copy has
    // to give both places the same new id, or the link between them is lost.
    const lane = { property: 'opacity', keyframes: [keyAt(0, 'agent'), keyAt(9, 'person')] }
    const agentAnimation = {
      properties: [{ property: 'opacity', keyframes: [keyAt(0, 'agent')] }],
      discreteProperties: [],
      vectorProperties: [],
      drivers: [],
    }
    const ownership = {
      madeByAgent: { callId: 'call' },
      manual: { opacity: { keyframeIds: ['person'], agentAnimation } },
    }
    fillTimeline({
      items: [makeClip('title', 'V1', 0, 50, { ownership })],
      keyframes: [{ itemId: 'title', properties: [lane] }],
    })
    const [copy] = copyBy(100, 'title')
    const keys = KeyframesStore.getState().getKeyframesForItem(copy!.id)!.properties[0]!.keyframes
    const { keyframeIds, agentAnimation: copied } = itemOf(copy!.id).ownership!.manual!.opacity!
    // The second key is the one a person set, so the copied ownership must name its new id and not
    // 'person'.
    expect(keyframeIds).toEqual([keys[1]!.id])
    expect(copied!.properties[0]!.keyframes[0]!.id).toBe(keys[0]!.id)
    expect(keys[1]!.id).not.toBe('person')
  })

  it('take the place of their originals in the states of a group', () => {
    const transformParent = { parentItemId: 'group' } as TimelineItem['transformParent']
    const groupStates = { states: [{ id: 's', name: 'S', layers: { layer: { hidden: true } } }], changes: [] }
    fillTimeline({
      items: [
        makeClip('group', 'V1', 0, 50, { type: 'controller', groupStates } as ItemPatch),
        makeClip('layer', 'V2', 0, 50, { transformParent }),
      ],
    })
    // The group itself is not copied, so its states have to gain an entry for the new layer, equal
    // to that of the old one.
    const [copy] = copyBy(100, 'layer')
    expect(itemOf('group').groupStates!.states[0]!.layers[copy!.id]).toEqual({ hidden: true })
  })
})

describe('clips of a timeline at 30 frames a second', () => {
  const keyframes: ItemKeyframes = {
    itemId: 'title',
    properties: [{ property: 'opacity', keyframes: [keyAt(15)] }],
    behaviours: [
      {
        id: 'b',
        type: 'oscillate',
        targetProperty: 'x',
        enabled: true,
        start: 30,
        end: 60,
        amplitude: 1,
        frequency: 1,
        phase: 0,
        wave: 'sine',
        decay: 0,
      },
    ],
  }

  beforeEach(() => {
    const slot = { presetId: 'pop', durationFrames: 10, staggerFrames: 2, intensity: 1, seed: 1 }
    // The second clip ends on the odd frame 151, which falls between two frames at the lower
    // rates: 75.5 at 15 and 120.8 at 24.
    fillTimeline({
      items: [
        makeClip('title', 'V1', 30, 90, {
          type: 'text',
          textMotion: { in: { ...slot, order: 'forward', easing: 'linear' } },
        } as ItemPatch),
        makeClip('shot', 'V1', 90, 151),
      ],
      keyframes: [keyframes],
    })
    TransitionsStore.getState().setTransitions([makeCrossfade('title', 'shot', 20)])
    addMarker(45, undefined, undefined, { clipId: 'title', durationInFrames: 30 })
  })

  it.each([60, 15, 24])('last and move as long at %i', (fps) => {
    // Gives 2, 0.5 and 0.8, so the cases cover a faster rate, an even half and a fraction.
    const ratio = fps / 30
    const clips = clipsAtFrameRate(takeClips(['title', 'shot']), fps)
    const [title, shot] = clips.items
    expect(title).toMatchObject({ from: 30 * ratio, durationInFrames: 60 * ratio, sourceFps: 30 })
    expect(title!.textMotion!.in).toMatchObject({ durationFrames: 10 * ratio, staggerFrames: 2 * ratio })
    // Start and end are rounded on the timeline and the length is what lies between: at 24 that is
    // 121 - 72 = 49. The source range stays in frames of the source and is not scaled.
    expect(shot).toMatchObject({
      from: 90 * ratio,
      durationInFrames: Math.round(151 * ratio) - 90 * ratio,
      sourceStart: 90,
      sourceEnd: 151,
    })
    // Keys may lie between frames: at 15 the key from frame 15 lands on 7.5. The marker further
    // down is rounded instead, from 22.5 to 23.
    expect(clips.keyframes[0]!.properties[0]!.keyframes[0]).toEqual(keyAt(15 * ratio))
    expect(clips.keyframes[0]!.behaviours![0]).toMatchObject({ start: 30 * ratio, end: 60 * ratio })
    expect(clips.transitions[0]!.durationInFrames).toBe(20 * ratio)
    expect(clips.markers[0]).toMatchObject({
      frame: Math.round(45 * ratio),
      durationInFrames: 30 * ratio,
    })
  })

  it.each([{}, { isReversed: true, sourceEnd: 200 }])('run on behind their cuts: %j', (fields) => {
    const film = makeClip('film', 'V1', 0, 90, fields)
    // Frame 31 becomes 24.8 at 24 frames a second, so the cut itself has to move to a whole frame.
    // The pieces must still agree on where the source begins, forwards as well as reversed.
    const { left, right } = splitClip(film, 31, 30)!
    fillTimeline({ items: [left, right] })
    const { items } = clipsAtFrameRate(takeClips([left.id, right.id]), 24)
    expect(sourceOrigin(items[1]!, 24)).toBeCloseTo(sourceOrigin(items[0]!, 24))
  })
})

it('keeps a sound where a person moved it from the layer that it lands with', () => {
  const alignedTo = { itemId: 'title', event: 'land', offsetFrames: 0, frame: 10 } as const
  fillTimeline({
    items: [makeClip('title', 'V1', 0, 50), makeClip('hit', 'A1', 10, 30, { alignedTo })],
  })
  // Both clips move by 100 in one call, so the offset between them stays 0 and just the remembered
  // frame follows.
  moveItems([
    { id: 'title', from: 100 },
    { id: 'hit', from: 110 },
  ])
  expect(itemOf('hit').alignedTo).toEqual({ ...alignedTo, frame: 110 })
  // Moved alone, the sound ends up 5 frames behind the place it was aligned to, and that distance
  // becomes its offset.
  moveItems([{ id: 'hit', from: 115 }])
  expect(itemOf('hit').alignedTo).toEqual({ ...alignedTo, offsetFrames: 5, frame: 115 })
  // Moving the title alone leaves the sound's record as it was, with the frame still at 115.
  moveItems([{ id: 'title', from: 120 }])
  expect(itemOf('hit').alignedTo).toMatchObject({ offsetFrames: 5, frame: 115 })
  // Each of the three calls made one undo step, however many clips it moved.
  expect(HistoryStore.getState().undoStack).toHaveLength(3)
})
