import { describe, expect, test } from 'vitest'
import { makeClip } from '@/document/core/timeline-fixture'
import { clipCursor } from './clip-cursor'
import { CLIP_DETAILS, clipDetails } from './clip-details'
import { paintBadges } from './clip-painter'

describe('the cursor over a clip', () => {
  // A neutral state; each case below overrides just the fields it is about.
  const clip = {
    trackLocked: false,
    activeTool: 'select',
    smartTrimIntent: null,
    smartBodyIntent: null,
    itemType: 'video',
    isBeingDragged: false,
  } as const
  test.each([
    [{ trackLocked: true, activeTool: 'razor' }, 'cursor-not-allowed'],
    [{ smartTrimIntent: 'trim-start' }, 'cursor-trim-left'],
    [{ smartTrimIntent: 'roll-end' }, 'cursor-trim-center'],
    [{ smartBodyIntent: 'slip-body' }, 'cursor-default'],
    [{ activeTool: 'trim-edit', smartBodyIntent: 'slip-body' }, 'cursor-slip-smart'],
    [{ activeTool: 'rate-stretch', smartTrimIntent: 'trim-start' }, 'cursor-gauge'],
    [{ activeTool: 'slip', itemType: 'text' }, 'cursor-not-allowed'],
  ] as const)('%o', (state, cursor) => {
    expect(clipCursor({ ...clip, ...state })).toBe(cursor)
  })
})

test('a clip that widens shows its details one after the other', () => {
  const { picture, syncBadge, linkIcon, label } = CLIP_DETAILS
  const order = (clip: Pick<Parameters<typeof clipDetails>[0], 'isLinked' | 'syncBadgeWidth'>) => {
    // Tries each width from 0 to 199 px. The badges bit is masked out, so it cannot add steps of
    // its own.
    const steps = Array.from(
      { length: 200 },
      (_, width) => clipDetails({ ...clip, width, type: 'audio' }) & ~CLIP_DETAILS.badges,
    )
    // A Set keeps the order of first appearance, so the repeats fall away and the steps remain.
    return [...new Set(steps)]
  }
  expect(order({ isLinked: true, syncBadgeWidth: null })).toEqual([
    0,
    picture,
    picture | linkIcon,
    picture | linkIcon | label,
  ])
  // Skips the first two steps, which are nothing and the picture alone.
  expect(order({ isLinked: true, syncBadgeWidth: 50 }).slice(2)).toEqual([
    picture | syncBadge,
    picture | syncBadge | linkIcon,
    picture | syncBadge | linkIcon | label,
  ])
})

test('a label row with too little room for the speed shows only the mark of keys', () => {
  const texts: string[] = []
  const context = {
    save() {},
    restore() {},
    beginPath() {},
    moveTo() {},
    lineTo() {},
    fill() {},
    globalAlpha: 1,
    // Six px a character makes '2.00×' 30 px wide and 'REV' 18 px.
    measureText: (text: string) => ({ width: 6 * text.length }),
    fillText: (text: string) => texts.push(text),
  } as unknown as CanvasRenderingContext2D
  const clip = makeClip('clip', 'V1', 0, 30, { speed: 2, isReversed: true })
  // The mark of keys moves the end from 36 to 24. The speed would start at -6, left of 6, so the
  // texts stop there.
  expect(paintBadges(context, clip, true, 6, 36)).toBe(24)
  expect(texts).toEqual([])
  paintBadges(context, clip, true, 6, 120)
  expect(texts).toEqual(['2.00×', 'REV'])
})
