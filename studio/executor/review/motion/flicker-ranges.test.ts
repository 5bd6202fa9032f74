/*
 * Checks that the keys of one preset application become a single range in timeline frames, and
 * that keys without a source, keys of other presets and keyframes of an absent item add nothing.
 */
import { expect, it } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes, KeySource } from '@/document/records'
import { flickerPresetRanges } from './flicker-ranges'

const key = (frame: number, source?: KeySource) => ({
  id: `${frame}`,
  frame,
  value: 1,
  easing: 'linear' as const,
  ...(source && { source }),
})

it('tells the timeline frames of each application of a preset that flashes', () => {
  const flicker = { applicationId: 'one', presetId: 'motion:flicker' }
  const keyframes: ItemKeyframes[] = [
    {
      itemId: 'a',
      properties: [
        { property: 'opacity', keyframes: [key(0, flicker), key(12, flicker), key(40)] },
        { property: 'x', keyframes: [key(50, { applicationId: 'two', presetId: 'motion:push-in' })] },
      ],
    },
    { itemId: 'gone', properties: [{ property: 'opacity', keyframes: [key(0, flicker)] }] },
  ]
  // The clip starts at 100, so keys 0 and 12 become 100 and 112; the key at 40 has no source and
  // does not stretch the range.
  expect(flickerPresetRanges([makeClip('a', 'V1', 100, 200)], keyframes)).toEqual([
    { itemId: 'a', ...flicker, fromFrame: 100, toFrame: 112 },
  ])
})
