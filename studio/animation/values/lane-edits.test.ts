/*
 * Checks the edits that rewrite whole lanes: a cut at a clip's new end, the merge of two scalar
 * lanes into a vector lane, and the selection that follows such a merge. Most inputs come from
 * `makeKeyframes`, whose key ids are frame numbers as text, so keys of different lanes can share
 * an id.
 */
import { describe, expect, it } from 'vitest'
import type { VectorKeyframe } from '@/document/records'
import { cutKeyframesAtTrim, mergeSeparatedDimensions, remapLegacyVectorKeyframeIds } from './lane-edits'
import { makeKeyframes } from './layer-fixture'

describe('cutting at a trim', () => {
  const position = [0, 20].map(
    (frame): VectorKeyframe => ({ id: `${frame}`, frame, value: { x: frame, y: 0 }, easing: 'linear' }),
  )
  const keyframes = makeKeyframes(
    'a',
    {
      opacity: [
        [0, 0],
        [20, 1],
      ],
      rotation: [
        [0, 0],
        [9, 90],
        [30, 0],
      ],
      'effect:tint:fx1:color': [
        [0, '#000000'],
        [18, '#ffffff'],
      ],
      y: [[3, 3]],
    },
    { vectorProperties: [{ property: 'position', keyframes: position }] },
  )

  // A length of 10 makes frame 9 the last one. Opacity is 9/20 = 0.45 there and the colour is
  // halfway; rotation already has a key at 9 and needs no new one. Four lanes lose one key each,
  // three gain a boundary key, and `y` must come back as the same object.
  it('keeps the value of the last frame in every lane', () => {
    const { itemKeyframes, removedCount, insertedBoundaryCount } = cutKeyframesAtTrim(keyframes, 10, 30)
    const [opacity, rotation, color, y] = itemKeyframes.properties
    expect(opacity!.keyframes.at(-1)).toMatchObject({ frame: 9, value: 0.45 })
    expect(rotation!.keyframes.map((key) => key.frame)).toEqual([0, 9])
    expect(color!.keyframes.at(-1)?.value).toMatch(/^#6/)
    expect(y).toBe(keyframes.properties[3])
    expect(itemKeyframes.vectorProperties![0]!.keyframes.at(-1)).toMatchObject({ frame: 9, value: { x: 9 } })
    expect([removedCount, insertedBoundaryCount]).toEqual([4, 3])
  })

  it('leaves the container alone when nothing lies behind', () => {
    expect(cutKeyframesAtTrim(keyframes, 100, 30).itemKeyframes).toBe(keyframes)
  })
})

describe('two lanes as one', () => {
  const baseTransform = { x: 5, y: 6, width: 200, height: 50, rotation: 0, opacity: 1 }

  // Width 100 of 200 is 50 percent; height stays at its single key, 50 of 50. Frame 7.6 rounds to
  // 8, where the width is 180 and the scale 90.
  it('keys every frame of either, sizes in percent', () => {
    const itemKeyframes = makeKeyframes('a', {
      width: [
        [0, 100],
        [10, 200],
      ],
      height: [[5, 50]],
    })
    const merged = mergeSeparatedDimensions({
      property: 'scale',
      itemKeyframes,
      baseTransform,
      includeFrame: 7.6,
      fps: 30,
    })
    expect(merged.removeScalarProperties).toEqual(['width', 'height'])
    expect(merged.vectorProperty.keyframes.map(({ frame, value }) => [frame, value.x, value.y])).toEqual([
      [0, 50, 100],
      [5, 75, 100],
      [8, 90, 100],
      [10, 100, 100],
    ])
  })

  // The `y` key at 0 shares the vector key's id with a suffix. The one at 4 has no vector key at
  // its frame, and layer `b` is not the one converted, so both refs stay.
  it('carries the selection over', () => {
    const { properties } = makeKeyframes('a', {
      x: [[0, 1]],
      y: [
        [0, 2],
        [4, 3],
      ],
    })
    const keyframesByProperty = { x: properties[0]!.keyframes, y: properties[1]!.keyframes }
    const vectorKeyframes = [{ id: 'v0', frame: 0, value: { x: 1, y: 2 }, easing: 'linear' as const }]
    const select = (itemId: string, property: string, keyframeId: string) => ({
      itemId,
      property,
      keyframeId,
    })
    const { selectedKeyframes } = remapLegacyVectorKeyframeIds({
      itemId: 'a',
      property: 'position',
      vectorKeyframes,
      keyframesByProperty,
      selectedKeyframes: [
        select('a', 'x', '0'),
        select('a', 'y', '0'),
        select('a', 'y', '4'),
        select('b', 'x', '0'),
      ],
    })
    expect(selectedKeyframes.map((ref) => ref.keyframeId)).toEqual(['v0', 'v0:y', '4', '0'])
  })
})
