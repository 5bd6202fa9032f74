/*
 * Runs the caption checks over small made-up timelines: one subtitle item whose words come from a
 * video that fills the canvas. The caption generator is run to its end first, and the captions it
 * places go into the place check or the contrast check. Place cases vary the canvas and the height
 * of the lines; contrast cases put a plain grey picture in place of the rendered frame, so the
 * expected ratio can be worked out by hand.
 */
import { runAtOnce } from '@quobrix/agent-core/event-loop'
import { expect, it } from 'vitest'
import type { CaptionItem, CaptionPresentation } from '@/document/records'
import { defaultCaptionStyle } from '@/document/values/caption-box'
import type { ReviewTimeline } from '../../records'
import { makeLayer, makeView } from '../../review-fixture'
import { checkCaptionContrast, checkCaptionPlaces, placedCaptions } from './caption-look'

function captioned(
  canvas: { width: number; height: number },
  presentation: Partial<CaptionPresentation> = {},
): ReviewTimeline {
  const words = ['Some', 'words'].map((text, at) => ({
    id: `w${at}`,
    text,
    startSeconds: at,
    endSeconds: at + 1,
  }))
  const captions = {
    ...defaultCaptionStyle(canvas.width, canvas.height),
    source: { type: 'transcript', clipId: 'talk' },
    cues: [{ id: 'c', text: 'Some words', startSeconds: 0, endSeconds: 2, words }],
    captionPresentation: {
      recipeId: 'noir',
      recipeVersion: 1,
      background: null,
      stroke: null,
      ...presentation,
    },
  } as Partial<CaptionItem>
  // The id matches the caption's source.clipId, by which the face check finds the clip; filling
  // the canvas puts its face at 16 % to 42 % of the height.
  const talk = makeLayer('talk', 'video', {
    trackId: 'V2',
    transform: { x: 0, y: 0, ...canvas, rotation: 0, opacity: 1 },
  })
  return makeView([makeLayer('captions', 'subtitle', captions), talk], canvas)
}

const phone = { width: 270, height: 480 }
const screen = { width: 640, height: 360 }
const at = (yPercent: number) => ({ position: { xPercent: 50, yPercent } })

// Some expected numbers stop after their first digit, as the next one depends on how high the
// lines are laid out: over the buttons, floor(75 − size / 2 − 1) stays in the seventies for lines
// up to 8 % high.
it.each([
  ['where they begin', phone, {}, []],
  ['under the buttons', phone, at(95), ['captions_unsafe', 'description and buttons', 'centerYPercent 7']],
  ['under the profile bar', phone, at(18), ['captions_unsafe', 'profile bar', 'centerYPercent 1']],
  ['over a face', phone, at(46), ['captions_over_face', "the speaker's face", 'centerYPercent']],
  ['at the edge of a screen', screen, at(100), ['captions_unsafe', 'the middle 90 %', 'centerYPercent 9']],
] as const)('judges captions %s', (_, canvas, presentation, expected) => {
  const view = captioned(canvas, presentation)
  const findings = checkCaptionPlaces(runAtOnce(placedCaptions(view)), view)
  expect(findings).toHaveLength(expected.length > 0 ? 1 : 0)
  for (const text of expected) expect(`${findings[0]!.code} ${findings[0]!.message}`).toContain(text)
})

it('wants words to stand out from the picture, unless something sets them off', async () => {
  const codes = async (grey: number, presentation: Partial<CaptionPresentation>) => {
    const view = captioned(screen, { wordStyles: { default: { color: '#ffffff' } }, ...presentation })
    const picture = new ImageData(new Uint8ClampedArray(64 * 36 * 4).fill(grey), 64, 36)
    const findings = await checkCaptionContrast(runAtOnce(placedCaptions(view)), view, async () => picture)
    return findings.map(({ code, message }) => `${code} ${/about (.*):1 against/.exec(message)?.[1]}`)
  }
  // White has luminance 1 and grey 230 about 0.79, so the ratio is 1.05 / 0.84, told as 1.2.
  expect(await codes(230, { shadow: null })).toEqual(['caption_contrast 1.2'])
  expect(await codes(40, { shadow: null })).toEqual([])
  expect(await codes(230, { background: { color: '#000000' } as never })).toEqual([])
  expect(await codes(230, { stroke: { color: '#000000', width: 4 } as never })).toEqual([])
})
