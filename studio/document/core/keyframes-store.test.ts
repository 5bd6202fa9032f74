/*
 * Runs the edits of the keyframe store against the one shared store and reads the result back from
 * its containers. The cases settle what happens when keys meet on a frame, which id survives, how
 * often subscribers are told, and how lanes are scaled and copied. The store outlives a case, so
 * it is emptied before each; ids are made by the store, so cases compare the ones it answered.
 */
import { beforeEach, expect, it } from 'vitest'
import { KeyframesStore } from './keyframes-store'

/**
 * Asks for the state anew on each call: an edit replaces the lists in it, so a state held from
 * before would still show the old keys.
 */
const store = () => KeyframesStore.getState()
const lane = (itemId: string, property: string) =>
  store()
    .getKeyframesForItem(itemId)
    ?.properties.find((entry) => entry.property === property)
const frames = (itemId: string, property: string) => lane(itemId, property)?.keyframes.map((key) => key.frame)

beforeEach(() => store().setKeyframes([]))

it('replaces a key on its frame under the old id and sorts a new one in', () => {
  const [late, early] = [
    store()._addKeyframe('a', 'opacity', 20, 1),
    store()._addKeyframe('a', 'opacity', 5, 0),
  ]
  expect(store()._addKeyframe('a', 'opacity', 20, 0.5, 'ease-in')).toBe(late)
  expect(store().getKeyframesForItem('a')?.animationVersion).toBe(2)
  expect(lane('a', 'opacity')?.keyframes).toEqual([
    { id: early, frame: 5, value: 0, easing: 'linear' },
    { id: late, frame: 20, value: 0.5, easing: 'ease-in' },
  ])
})

it('changes the store once for many keys and answers their ids in order', () => {
  let changes = 0
  const stop = KeyframesStore.subscribe(() => changes++)
  // Frames 30, 10, 30 go to items a, b, a with the values 0, 1, 2, so the first and third entry
  // meet on one frame of one lane.
  const entries = [30, 10, 30].map((frame, at) => ({
    itemId: at === 1 ? 'b' : 'a',
    property: 'rotation',
    frame,
    value: at,
  }))
  const ids = store()._addKeyframes(entries)
  stop()
  expect(changes).toBe(1)
  expect(ids[0]).toBe(ids[2])
  expect(lane('a', 'rotation')?.keyframes).toMatchObject([{ id: ids[0], value: 2 }])
  expect(lane('b', 'rotation')?.keyframes).toMatchObject([{ id: ids[1], value: 1 }])
})

it('keeps the moved key where two meet', () => {
  const [still, moved] = store()._addKeyframes(
    [10, 40].map((frame) => ({ itemId: 'a', property: 'opacity', frame, value: frame })),
  )
  store()._updateKeyframe('a', 'opacity', moved ?? '', { frame: 10 })
  expect(lane('a', 'opacity')?.keyframes).toMatchObject([{ id: moved, frame: 10, value: 40 }])
  expect(still).not.toBe(moved)
})

it('completes vector values from the lane and never replaces a roving key', () => {
  const at = (frame: number, value: object, roving?: boolean) =>
    store()._upsertVectorKeyframe('a', 'position', { frame, value, ...(roving && { roving }) })
  at(0, { x: 0, y: 0, z: 100 })
  at(100, { x: 100, y: 50, z: 300 })
  at(50, { x: 7, y: 7 }, true)
  // Frame 50 is halfway, so y is 25 between 0 and 50 and z is 200 between 100 and 300; the y of 7
  // on the roving key there does not count.
  const added = at(50, { x: 10 })
  const keys = store().getKeyframesForItem('a')?.vectorProperties?.[0]?.keyframes
  expect(keys?.map((key) => key.frame)).toEqual([0, 50, 50, 100])
  expect(keys?.find((key) => key.id === added)?.value).toEqual({ x: 10, y: 25, z: 200 })
  expect(at(50, { y: 1 })).toBe(added)
})

it('spreads keys with the length of the clip, those beyond its ends beyond them', () => {
  const ease = { out: { influence: 33, speed: 10 } }
  store()._addKeyframe('a', 'opacity', 40, 1, 'linear', undefined, ease)
  store()._addKeyframes(
    [-10, 99, 130].map((frame) => ({ itemId: 'a', property: 'opacity', frame, value: 1 })),
  )
  // A length of 0 gives no ratio to scale by, so the keys stay.
  store()._scaleKeyframesForItem('a', 0, 50)
  expect(frames('a', 'opacity')).toEqual([-10, 40, 99, 130])
  store()._scaleKeyframesForItem('a', 100, 50)
  // Halving takes the last frame of the clip, 99 of 100, to the last of the new one, 49 of 50; -10
  // and 130 lie outside and go to -5 and 65.
  expect(frames('a', 'opacity')).toEqual([-5, 20, 49, 65])
  // The same change of value in half the time is twice the speed.
  expect(lane('a', 'opacity')?.keyframes[1]?.temporalEase?.out?.speed).toBe(20)
})

it('duplicates keys onto another item with the colours of their lane', () => {
  const ids = store()._addKeyframes(
    [10, 20].map((frame) => ({ itemId: 'a', property: 'color', frame, value: '#ff0000' })),
  )
  store()._setColorInterpolation('a', 'color', 'srgb')
  const taken = store()._addKeyframe('b', 'color', 25, '#000000')
  // The unknown id is passed over, so only two ids come back, in the order of the refs that were
  // found.
  const refs = ['unknown', ...ids].map((keyframeId) => ({ itemId: 'a', property: 'color', keyframeId }))
  const copies = store()._duplicateKeyframes(refs, 5, 'b')
  expect(copies).toHaveLength(2)
  expect(copies[1]).toBe(taken)
  expect(lane('b', 'color')).toMatchObject({
    colorInterpolation: 'srgb',
    keyframes: [
      { frame: 15, value: '#ff0000' },
      { frame: 25, value: '#ff0000' },
    ],
  })
})

it('moves a discrete key by its id over one that stands there', () => {
  const [first, second] = store()._setDiscreteKeyframes('a', 'blendMode', [
    { frame: 0, value: 'screen' },
    { frame: 10, value: 'normal' },
  ])
  const put = (key: { keyframeId?: string; value: string }) =>
    store()._setDiscreteKeyframes('a', 'blendMode', [{ ...key, frame: 10 }])
  expect(put({ value: 'add' })).toEqual([second])
  expect(put({ keyframeId: first ?? '', value: 'screen' })).toEqual([first])
  expect(store().getDiscreteKeyframesForProperty('a', 'blendMode')).toEqual([
    { id: first, frame: 10, value: 'screen' },
  ])
})

it('changes nothing where there is nothing to remove', () => {
  store()._addKeyframe('a', 'opacity', 0, 1)
  // Held to compare by identity: an edit that finds nothing has to leave the very same list in
  // place.
  const { keyframes } = store()
  store()._removeKeyframesForProperty('a', 'rotation')
  store()._removeKeyframes([{ itemId: 'b', property: 'opacity', keyframeId: 'x' }])
  store()._removeKeyframesForItems(['b'])
  expect(store().keyframes).toBe(keyframes)
})
