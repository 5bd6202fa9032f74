/*
 * Cuts fixture clips in two and puts the pieces together again, expecting the original clip back
 * apart from its new `originId`. The first group looks at what each piece receives: source window,
 * ids, link, fades and text changes. The second cuts one clip twice while the tests are being
 * collected, and its tests share those pieces, so none of them may change a piece in place.
 */
import { describe, expect, it } from 'vitest'
import type { TextItem, TimelineItem } from '../records'
import { areContiguousPieces, joinPieces, splitClip } from './clip-pieces'
import { makeClip } from './timeline-fixture'

const FPS = 30
const split = (item: TimelineItem, frame: number, sourceFrame?: number) => {
  const pieces = splitClip(item, frame, FPS, sourceFrame)
  if (!pieces) throw new Error('not split')
  return pieces
}
const windowOf = ({ sourceStart, sourceEnd }: TimelineItem) => [sourceStart, sourceEnd]

describe('cutting a clip', () => {
  // Start 100 and end 200 are both refused, since either would leave a piece without frames. NaN
  // fails every comparison, so `splitClip` has to negate the whole range check instead of testing
  // for frames outside it.
  it.each([100, 200, 99, 250, Number.NaN])('refuses frame %d on an edge or outside', (frame) => {
    expect(splitClip(makeClip('clip', 'V1', 100, 200), frame, FPS)).toBeNull()
  })

  // The cut at 140 lies 40 frames into the clip: 80 source frames at double speed, 20 for the
  // graphic at 15 fps on a 30 fps timeline. A reversed clip plays from its source end, so its left
  // piece gets the upper part.
  it.each([
    ['at its own rate', {}, [100, 140], [140, 200]],
    ['at double speed', { speed: 2, sourceStart: 0, sourceEnd: 200 }, [0, 80], [80, 200]],
    ['backwards', { isReversed: true }, [160, 200], [100, 160]],
    ['without a source end', { sourceEnd: undefined }, [100, 140], [140, undefined]],
    [
      'of a graphic that tells neither',
      {
        type: 'graphic',
        scene: { fps: 15 },
        sourceFps: undefined,
        sourceStart: undefined,
        sourceEnd: undefined,
      },
      [0, 20],
      [20, undefined],
    ],
    [
      'with a time remap, for when that is turned off',
      { timeRemapExtrapolation: 'hold' },
      [100, 140],
      [140, 200],
    ],
  ] as const)('divides the source %s', (_, fields, left, right) => {
    const pieces = split(makeClip('clip', 'V1', 100, 200, fields as Partial<TimelineItem>), 140)
    expect([windowOf(pieces.left), windowOf(pieces.right)]).toEqual([left, right])
  })

  it('takes the source frame of a clip with speed keys', () => {
    const clip = makeClip('clip', 'V1', 0, 100)
    expect(windowOf(split(clip, 50, 70).right)).toEqual([70, 100])
    // Source frame 70 is the first that the reversed right piece shows. A window excludes its end,
    // so the boundary lies at 71.
    const reversed = split(makeClip('clip', 'V1', 0, 100, { isReversed: true }), 50, 70)
    expect([windowOf(reversed.left), windowOf(reversed.right)]).toEqual([
      [71, 100],
      [0, 71],
    ])
  })

  it('gives the pieces one origin, the left one the old bonds, and no fade at the cut', () => {
    const clip = makeClip('clip', 'V1', 0, 100, {
      linkedGroupId: 'pair',
      fadeIn: 1,
      fadeOut: 2,
      audioFadeIn: 1,
      audioFadeOut: 2,
    })
    const { left, right } = split(clip, 40)
    expect(left).toMatchObject({ id: 'clip', originId: 'clip', linkedGroupId: 'pair', fadeIn: 1, fadeOut: 0 })
    expect(right).toMatchObject({
      originId: 'clip',
      from: 40,
      durationInFrames: 60,
      fadeIn: 0,
      audioFadeOut: 2,
    })
    // The key itself must be gone; one that is present but undefined would fail here.
    expect(right.id).not.toBe('clip')
    expect(right).not.toHaveProperty('linkedGroupId')
  })

  it('leads on what runs in time', () => {
    const text = {
      ...makeClip('title', 'V1', 0, 100),
      type: 'text',
      text: 'one',
      color: '#ff0000',
      textChanges: [
        { id: 'a', frame: 20, text: 'two' },
        { id: 'b', frame: 70, text: 'three' },
      ],
    } as TextItem
    // The change at 20 is past by the cut, so its text becomes the right piece's own. The one at
    // 70 counts from the new start: 70 - 50 = 20.
    const { left, right } = split(text, 50)
    expect(left).toMatchObject({ text: 'one', textChanges: text.textChanges })
    expect(right).toMatchObject({ text: 'two', color: '#ff0000' })
    expect(right.textChanges).toEqual([{ id: 'b', frame: 20, text: 'three' }])
  })
})

describe('putting pieces together', () => {
  const clip = makeClip('clip', 'V1', 0, 90, { fadeOut: 2, speed: 1.5, sourceEnd: 135 })
  // 31 frames at speed 1.5 are 46.5 source frames, so this cut falls between two whole ones.
  const first = split(clip, 31)
  const second = split(first.right, 60)

  it('gives back the clip', () => {
    const pieces = [first.left, second.left, second.right]
    expect(areContiguousPieces(first.left, second.left, FPS)).toBe(true)
    expect(areContiguousPieces(second.left, second.right, FPS)).toBe(true)
    // The pieces come last first because `joinPieces` sorts them by `from` itself.
    expect(joinPieces(pieces.toReversed())).toEqual({ ...clip, originId: 'clip' })
  })

  it('gives back a reversed clip', () => {
    const reversed = makeClip('clip', 'V1', 0, 90, { isReversed: true })
    const { left, right } = split(reversed, 40)
    expect(areContiguousPieces(left, right, FPS)).toBe(true)
    expect(joinPieces([left, right])).toEqual({ ...reversed, originId: 'clip' })
  })

  // Each row spoils one condition on the right piece; the gap, for instance, starts it at 40 while
  // the left one ends at 31.
  it.each([
    ['a jump of one source frame', { sourceStart: 48 }],
    ['another speed', { speed: 1 }],
    ['another track', { trackId: 'V2' }],
    ['another medium', { mediaId: 'other' }],
    ['another placement', { originId: 'other' }],
    ['a gap', { from: 40 }],
    ['one of them turned round', { isReversed: true }],
  ])('tells pieces apart by %s', (_, fields) => {
    expect(areContiguousPieces(first.left, { ...first.right, ...fields } as TimelineItem, FPS)).toBe(false)
  })
})
