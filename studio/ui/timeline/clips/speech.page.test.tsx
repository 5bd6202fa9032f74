/*
 * These browser tests drive the rendered timeline panel through captions standing over a clip and
 * through the review that removes silence or filler words. Each test starts from the same two
 * clips, a ten-second 'shot' and a two-second 'later' behind it, with a transcript attached as
 * captions to the first. Actions go through menus, buttons and the mouse or straight into
 * SpeechRemovalStore, and results are read back from the document stores and the drawn marks.
 * Sound comes from a generated signal, so where the pauses lie is known in advance.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import { TimelineZoomStore } from '@/document/core/zoom-store'
import { documentPorts } from '@/document/load/ports'
import { setServedMediaUrl } from '@/storage/library/media-urls'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { saveTranscript } from '@/storage/workspace/transcripts'
import { captionItemOf } from '@/text/captions/caption-items'
import { attachTranscriptCaptions } from '@/text/captions/commands'
import { syncCaptionsWithClips } from '@/text/captions/follow-clips'
import { speechPorts } from '@/text/speech/ports'
import { buildLevelEnvelope } from '@/text/speech/quiet-pauses'
import { createTranscript } from '@/text/speech/transcripts'
import '@/ui/kit/theme.css'
import { TimelinePanel } from '../timeline-panel'
import { dragMouse, nextFrame } from './mouse-fixture'
import { SpeechRemovalStore } from './speech-removal-store'

/**
 * Samples per second of the generated sound; low, so that ten seconds need just 10,000 values.
 */
const RATE = 1000

let root: Root

const clip = (id: string) => document.querySelector<HTMLElement>(`[data-item-id="${id}"]`)!
/**
 * Reads the store anew on each call, so an expectation after an edit or an undo sees the present
 * cues rather than those from before.
 */
const captions = () => captionItemOf(ItemsStore.getState().items, 'shot')!
const middleOf = (element: Element) => {
  const { left, top, width, height } = element.getBoundingClientRect()
  return { x: left + width / 2, y: top + height / 2 }
}

// The workspace, the follow-up and the sound source are set once for all tests. The caption
// follow-up has to be registered before clips are cut, because the silence test expects the
// captions to change with them.
beforeAll(async () => {
  await openTestWorkspace()
  registerEditFollowUp('caption-clips', syncCaptionsWithClips)
  setServedMediaUrl('media', 'https://media.test/shot')
  // A voice in the first and the last two seconds of ten.
  speechPorts.soundLevels = (_source, spans) =>
    buildLevelEnvelope(spans, async (start, duration) => {
      // The loud parts peak at a third of full scale, about -9.5 dB, and the middle at 1/2000,
      // about -66 dB. The gap between them leaves no doubt about which six seconds are the pause.
      const sound = Float32Array.from({ length: 10 * RATE }, (_, at) =>
        at < 2 * RATE || at > 8 * RATE ? Math.sin(at) / 3 : Math.sin(at) / 2000,
      )
      return { samples: sound.slice(start * RATE, (start + duration) * RATE), rate: RATE }
    })
})
beforeEach(async () => {
  await page.viewport(1000, 600)
  // Clips are given by start and end frame. At 30 frames a second, 300 frames are the ten seconds
  // of sound, and 'later' touches the end so that closing a gap shows in its position.
  fillTimeline({
    items: [makeClip('shot', 'V1', 0, 300), makeClip('later', 'V1', 300, 360, { mediaId: 'other' })],
  })
  const word = (text: string, startSeconds: number) => ({
    id: text,
    text,
    startSeconds,
    endSeconds: startSeconds + 1,
  })
  // The first cue has timed words and the second has none, so both kinds of caption button turn
  // up: one for each word, and one for the whole phrase.
  const cues = [
    {
      id: 'a',
      startSeconds: 0,
      endSeconds: 2,
      text: 'Good morning',
      words: [word('Good', 0), word('morning', 1)],
    },
    { id: 'b', startSeconds: 8, endSeconds: 10, text: 'Goodbye' },
  ]
  attachTranscriptCaptions([{ clipId: 'shot', transcript: { cues, updatedAt: 1 } }])
  // At this zoom forty pixels are about half a second, as the border drag below relies on, so the
  // ten seconds of 'shot' fit into the 1000 pixel viewport.
  TimelineZoomStore.getState().setLevel(0.8)
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { position: 'fixed', inset: '200px 0 0' })
  root = createRoot(host)
  root.render(<TimelinePanel />)
  await expect.element(page.getByRole('toolbar')).toBeVisible()
  await nextFrame()
})
afterEach(() => {
  // The store outlives the panel, so a review left open would show up again in the next test.
  SpeechRemovalStore.getState().close()
  root.unmount()
  document.body.replaceChildren()
})

test('the words of captions stand over their time, lead there and can be retimed', async () => {
  const phrase = page.getByRole('button', { name: 'Caption: Goodbye' })
  await phrase.click()
  // The click lands in the middle of the caption, which runs from 8 to 10 seconds: 9 s × 30 =
  // frame 270. The precision of -1 allows five frames either way.
  expect(PlaybackStore.getState().currentFrame).toBeCloseTo(270, -1)
  expect(SelectionStore.getState().selectedItemIds).toEqual([captions().id])

  await page.getByRole('button', { name: 'Caption word: morning' }).click()
  expect(PlaybackStore.getState().currentFrame).toBeCloseTo(45, -1)
  await expect
    .element(page.getByRole('button', { name: 'Caption word: morning' }))
    .toHaveAttribute('aria-current', 'true')

  const border = middleOf(document.querySelector('.quobrix-caption-border')!)
  await dragMouse(border, { x: border.x + 40, y: border.y })
  // Forty pixels to the right move the end of 'Good' from 1 s to about 1.5 s. Undo must then give
  // back exactly 1, not a value near it.
  expect(captions().cues[0]!.words![0]!.endSeconds).toBeCloseTo(1.5, 1)
  stepEditorHistory('undo')
  expect(captions().cues[0]!.words![0]!.endSeconds).toBe(1)
})

test('silence is marked on the clip, then cut out with the captions in step', async () => {
  await userEvent.click(clip('shot'), { button: 'right', position: { x: 20, y: 8 } })
  await page.getByRole('menuitem', { name: /Remove silence/ }).click()
  await expect.element(page.getByText(/^1 .* range$/)).toBeVisible()
  const marks = clip('shot').querySelector<SVGPathElement>('.quobrix-removal-ranges')!
  // The mark is measured in hundredths of the clip's width: the cut starts at frame 64 of 300,
  // which is 21.3.
  expect(marks.getBBox().x).toBeCloseTo(21, 0)

  await page.getByRole('button', { name: 'Remove' }).click()
  await expect.element(page.getByText('1 place was cut.')).toBeVisible()
  // Frames 64 to 236 of the clip go, 172 in all. Both remaining pieces are 64 frames long, and
  // 'later' moves up from 300 to 128 with its 60 frames intact.
  expect(spansOnTrack('V1')).toEqual([
    [0, 64],
    [64, 128],
    [128, 188],
  ])
  expect(document.querySelector('.quobrix-removal-ranges')).toBeNull()
  expect(captions().cues.map(({ text }) => text)).toEqual(['Good morning'])
})

test('a pause that two clips play counts twice', async () => {
  ItemsStore.getState()._addItems([makeClip('again', 'V1', 360, 660, { sourceStart: 0, sourceEnd: 300 })])
  SpeechRemovalStore.getState().open({ kind: 'silence', itemIds: ['shot', 'again'] })
  // One pause is 172 frames, about 5.73 s, and both clips play the same stretch of the source, so
  // the sum is 11.5 s.
  await expect.element(page.getByText('2 pauses, 11.5 s in all, are marked on the clips.')).toBeVisible()
})

test('a silent clip offers nothing for speech', async () => {
  const isSilentMedia = vi.spyOn(documentPorts, 'isSilentMedia').mockImplementation((id) => id === 'other')
  onTestFinished(() => isSilentMedia.mockRestore())
  await userEvent.click(clip('later'), { button: 'right', position: { x: 20, y: 8 } })
  // The menu must be open before the absence is checked: elements() reads once without waiting,
  // and would also be empty if nothing had appeared yet.
  await expect.element(page.getByRole('menuitem', { name: 'Reverse' })).toBeVisible()
  const ofSpeech = /Remove silence|Remove filler words|Generate captions/
  expect(page.getByRole('menuitem', { name: ofSpeech }).elements()).toEqual([])
  await userEvent.keyboard('{Escape}')
})

test('filler words can be kept one by one, and come back from the review itself', async () => {
  const spoken = (text: string, start: number) => ({ text, start, end: start + 0.4 })
  const words = [spoken('um', 0), spoken('hello', 0.5), spoken('uh', 2), spoken('there', 3)]
  await saveTranscript(
    createTranscript({ mediaId: 'media', model: 'whisper-base', quantization: 'hybrid' }, [
      { text: 'um hello uh there', start: 0, end: 3.4, words },
    ]),
  )
  const before = spansOnTrack('V1')
  SelectionStore.getState().selectItems(['shot'])
  SpeechRemovalStore.getState().open({ kind: 'fillers', itemIds: ['shot'] })
  await page.getByRole('checkbox', { name: 'um' }).click()
  const marks = clip('shot').querySelector<SVGPathElement>('.quobrix-removal-ranges')!
  // With 'um' unticked, the first mark belongs to 'uh' at 2 s, a fifth of the way along; had 'um'
  // stayed in, the marks would begin near 0.
  expect(marks.getBBox().x).toBeGreaterThan(10)

  await page.getByRole('button', { name: 'Remove' }).click()
  const undo = page.getByRole('button', { name: 'Undo' })
  await expect.element(undo).toBeEnabled()
  expect(spansOnTrack('V1')).toHaveLength(3)
  await undo.click()
  expect(spansOnTrack('V1')).toEqual(before)
  // A single undo restores every span and leaves nothing more to take back, so the whole removal
  // counts as one step.
  await expect.element(undo).toBeDisabled()
  await page.getByRole('button', { name: 'Redo' }).click()
  expect(spansOnTrack('V1')).toHaveLength(3)
})
