/*
 * Mounts the caption panel in a real browser page and drives it by mouse and keyboard, then checks
 * the document stores rather than markup alone. Every test starts from one clip with two spoken
 * lines, an empty undo history and a reset caption selection. The stores outlive a single test, so
 * the setup has to put them back before the panel is rendered. Times in the captions are seconds
 * while the timeline counts frames, at 30 to the second: a word at 3 seconds begins at frame 90.
 */
import { createRoot, type Root } from 'react-dom/client'
import { afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { page, userEvent } from 'vitest/browser'
import { nextMessageTargets } from '@/conversation/targets/message-targets'
import { HistoryStore, registerEditFollowUp, stepEditorHistory } from '@/document/core/history'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { SelectionStore } from '@/document/core/selection-store'
import { fillTimeline, makeClip, spansOnTrack } from '@/document/core/timeline-fixture'
import type { CaptionItem, Project } from '@/document/records'
import { loadEditorTexts, startTranslation } from '@/locales/runtime'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { openTestWorkspace } from '@/storage/workspace/private-folder-fixture'
import { captionItemOf } from '@/text/captions/caption-items'
import { attachTranscriptCaptions } from '@/text/captions/commands'
import { syncCaptionsWithClips } from '@/text/captions/follow-clips'
import { captionPageAt } from '@/text/captions/pages'
import '@/ui/kit/theme.css'
import { followSelectedPart } from '../agent/selected-part'
import { CaptionPanel } from './caption-editor'
import { CaptionSelectionStore } from './caption-selection'

let root: Root

/**
 * Looked up anew on every call, so a test sees the item as it is after its last edit.
 */
const captions = () => captionItemOf(ItemsStore.getState().items, 'shot')!
const lines = () => captions().transcript.cues.map(({ text }) => text)
const steps = () => HistoryStore.getState().undoStack.length
const word = (name: string) => page.getByRole('button', { name, exact: true })
/**
 * Reads the lines that are being tried out, where lines() reads the committed transcript.
 * Undefined means that no cues are overridden.
 */
const shownLines = () =>
  PreviewOverrideStore.getState().preview[captions().id]?.properties?.cues?.map(({ text }) => text)

beforeAll(async () => {
  await openTestWorkspace()
  await startTranslation()
  await loadEditorTexts()
  // Only the panel is mounted here, so the follow-up that keeps captions in step with cut clips is
  // registered by hand. The tests that delete words depend on it.
  registerEditFollowUp('caption-clips', syncCaptionsWithClips)
})
beforeEach(async () => {
  await page.viewport(400, 900)
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 300)] })
  // Gives each word one second and an id made of the cue id and its position. In 'We film at dusk'
  // the last word is a3 and lasts from 3 to 4 seconds, or frames 90 to 120.
  const cueOf = (id: string, start: number, text: string) => {
    const words = text.split(' ').map((entry, at) => ({
      id: `${id}${at}`,
      text: entry,
      startSeconds: start + at,
      endSeconds: start + at + 1,
    }))
    return { id, startSeconds: start, endSeconds: start + words.length, text, words }
  }
  // The second line starts at 4 seconds, exactly where the first one ends, so neither can grow
  // towards the other.
  const cues = [cueOf('a', 0, 'We film at dusk'), cueOf('b', 4, 'Then we cut')]
  attachTranscriptCaptions([
    {
      clipId: 'shot',
      transcript: { cues, updatedAt: 1 },
      presentation: { recipeId: 'clean-highlight', recipeVersion: 1 },
    },
  ])
  // Comes after the captions are attached, so that steps() counts only what the test itself does.
  HistoryStore.getState().clearHistory()
  // This state is kept outside React and would otherwise carry over from the test before.
  CaptionSelectionStore.setState({
    selected: null,
    typing: null,
    span: null,
    view: 'words',
    styling: 'clip',
  })
  SelectionStore.getState().selectItems([captions().id])
  const host = document.body.appendChild(document.createElement('div'))
  Object.assign(host.style, { display: 'flex', width: '284px', height: '880px' })
  root = createRoot(host)
  root.render(<CaptionPanel />)
  // Rendering is not finished when render returns; a test may only act once the words are there.
  await expect.element(word('dusk')).toBeVisible()
})
afterEach(() => {
  // Unmounting first lets the effects clean up while their elements still exist. Emptying the body
  // then also removes whatever was placed outside the host.
  root.unmount()
  document.body.replaceChildren()
})

describe('the words', () => {
  test('are typed over like a text, seen on the canvas at once, each one undo step', async () => {
    // The first click selects the word and moves the playhead to its start, 3 × 30 = 90. The
    // second click opens it for typing.
    await userEvent.click(word('dusk'))
    expect(PlaybackStore.getState().currentFrame).toBe(90)
    await userEvent.click(word('dusk'))
    await userEvent.keyboard('dawn')
    expect(shownLines()?.[0]).toBe('We film at dawn')
    // While typing goes on, the draft is on the canvas only: the transcript and the undo history
    // are untouched.
    expect([lines()[0], steps()]).toEqual(['We film at dusk', 0])
    // Tab commits the word and opens the next one, across the end of the line. Enter commits that
    // one too, which makes two undo steps.
    await userEvent.keyboard('{Tab}Now{Enter}')
    expect([lines(), steps()]).toEqual([['We film at dawn', 'Now we cut'], 2])
    // Polled because the preview is dropped in a microtask after the commit, not together with it.
    await expect.poll(shownLines).toBeUndefined()
    stepEditorHistory('undo')
    expect(lines()).toEqual(['We film at dawn', 'Then we cut'])
  })

  test('answer the keys: arrows lead on, a letter writes over, Escape takes back, Delete cuts', async () => {
    await userEvent.click(word('film'))
    // Two steps to the right of 'film' pass 'at' and reach 'dusk'.
    await userEvent.keyboard('{ArrowRight}{ArrowRight}')
    await expect.element(word('dusk')).toHaveFocus()
    // The first letter opens the focused word and replaces its text. Escape drops the draft
    // without an undo step and gives the focus back to the word, so the next key acts on it.
    await userEvent.keyboard('night{Escape}')
    expect([lines()[0], steps()]).toEqual(['We film at dusk', 0])
    await expect.element(word('dusk')).toHaveFocus()
    // Cuts the second in which 'dusk' is said, frames 90 to 120. The rest of the clip moves up, so
    // 300 frames become 270.
    await userEvent.keyboard('{Delete}')
    expect(spansOnTrack('V1')).toEqual([
      [0, 90],
      [90, 270],
    ])
    await expect.element(word('dusk')).not.toBeInTheDocument()
    // The transcript keeps the word although the clip no longer plays it; the list shows only what
    // is played.
    expect(lines()[0]).toBe('We film at dusk')
  })

  test('split their line and join it again', async () => {
    await userEvent.click(word('film'))
    // The split falls behind the selected word, so 'film' stays in the first line.
    await userEvent.click(page.getByRole('button', { name: 'Split the line here' }))
    expect(lines()).toEqual(['We film', 'at dusk', 'Then we cut'])
    // Force skips the check that the button itself would receive the click.
    await userEvent.click(page.getByRole('button', { name: 'Merge lines 1 and 2' }), { force: true })
    expect([lines(), steps()]).toEqual([['We film at dusk', 'Then we cut'], 2])
  })

  test('come in where one asks for another, opened for typing', async () => {
    // The new word starts out as a text field named after the placeholder 'new', already focused,
    // so that typing needs no further click.
    const insert = async () => {
      await userEvent.click(word('film'), { button: 'right' })
      await userEvent.click(page.getByRole('button', { name: 'Insert a word after it' }))
      await expect.element(page.getByRole('textbox', { name: 'Edit word new' })).toHaveFocus()
    }
    await insert()
    await userEvent.keyboard('big{Enter}')
    expect(lines()[0]).toBe('We film big at dusk')
    // Escape on a word that was just inserted removes it again, so the line reads as before.
    await insert()
    await userEvent.keyboard('{Escape}')
    expect(lines()[0]).toBe('We film big at dusk')
  })

  test('take the sound that they are said in with any key that deletes words, also once their line was corrected', async () => {
    await userEvent.click(page.getByRole('button', { name: 'Caption settings for We film at dusk' }), {
      force: true,
    })
    await userEvent.click(page.getByRole('button', { name: 'Edit caption text' }))
    // The corrected line has three words for four seconds of speech. 'dusk' must keep its own time
    // from 3 to 4 seconds for the cut below to land on frame 90.
    await userEvent.fill(page.getByRole('textbox', { name: 'Caption phrase text' }), 'We film dusk')
    await userEvent.keyboard('{Control>}{Enter}{/Control}')
    await userEvent.click(word('dusk'))
    // Control with Backspace has to do the same as Delete does on a word.
    await userEvent.keyboard('{Control>}{Backspace}{/Control}')
    expect(spansOnTrack('V1')).toEqual([
      [0, 90],
      [90, 270],
    ])
  })

  test('are corrected as the piece of a cut line says them, and hidden by themselves', async () => {
    // Cutting out 'film' leaves the first line in two pieces, 'We' and 'at dusk', each with its
    // own row.
    await userEvent.click(word('film'))
    await userEvent.keyboard('{Delete}')
    await expect.element(word('film')).not.toBeInTheDocument()
    await userEvent.click(page.getByRole('button', { name: 'Caption settings for at dusk' }), { force: true })
    await userEvent.click(page.getByRole('button', { name: 'Edit caption text' }))
    const field = page.getByRole('textbox', { name: 'Caption phrase text' })
    // The field holds just the words of this piece, not the whole line.
    await expect.element(field).toHaveValue('at dusk')
    await userEvent.fill(field, 'just at dusk')
    await userEvent.click(page.getByRole('button', { name: 'Save' }))
    // The correction is put back into the full line, where the cut word 'film' still stands
    // between the pieces.
    expect(lines()[0]).toBe('We film just at dusk')
    await userEvent.click(page.getByRole('button', { name: 'Hide this caption' }))
    // Reads the cues on the timeline instead of the transcript, because hiding applies to one
    // piece. Items without cues, such as the clip, add nothing.
    const shown = ItemsStore.getState().items.flatMap(({ cues = [] }) => cues)
    expect(shown.map(({ text, hidden = false }) => [text, hidden])).toEqual([
      ['We', false],
      ['just at dusk', true],
      ['Then we cut', false],
    ])
  })

  test('go once their line is emptied, and the next key does not mean the selected clips', async () => {
    await userEvent.click(page.getByRole('button', { name: 'Caption settings for Then we cut' }), {
      force: true,
    })
    await userEvent.click(page.getByRole('button', { name: 'Edit caption text' }))
    await userEvent.clear(page.getByRole('textbox', { name: 'Caption phrase text' }))
    await userEvent.keyboard('{Control>}{Enter}{/Control}')
    expect(lines()).toEqual(['We film at dusk'])
    // The focused text field disappears with its line. If the focus fell back to the body, the
    // next Delete could reach the selected clips, so the list itself has to take it.
    expect(document.activeElement).toBe(document.querySelector('.quobrix-caption-list'))
  })

  test('are found line by line, from the last match on to the first', async () => {
    // Capitals make no difference, so both lines match. The playhead goes to the start of the line
    // and not of the word: 4 × 30 = 120 for the second, although its 'we' is said at 5 seconds.
    // The third Enter wraps around to 0.
    await userEvent.fill(page.getByRole('searchbox', { name: 'Search captions' }), 'WE')
    for (const frame of [0, 120, 0]) {
      await userEvent.keyboard('{Enter}')
      expect(PlaybackStore.getState().currentFrame).toBe(frame)
    }
  })

  test('are replaced in all lines at once, and not inside others', async () => {
    // Names are matched with their capitals here, so this is the 'we' of the second line and not
    // the 'We' of the first.
    await userEvent.click(word('we'), { button: 'right' })
    await userEvent.fill(page.getByRole('textbox', { name: 'Find caption text' }), 'he')
    await userEvent.fill(page.getByRole('textbox', { name: 'Replace caption text' }), 'they')
    await userEvent.click(page.getByRole('button', { name: 'Replace all' }))
    // 'he' occurs only inside 'Then', which is no match for a whole word, so nothing changes and
    // no undo step is made.
    expect(steps()).toBe(0)
    await userEvent.fill(page.getByRole('textbox', { name: 'Find caption text' }), 'we')
    await userEvent.click(page.getByRole('button', { name: 'Replace all' }))
    // 'We' and 'we' both match and get the replacement as it was typed, in lower case. Both lines
    // together are one undo step.
    expect([lines(), steps()]).toEqual([['they film at dusk', 'Then they cut'], 1])
  })
})

test('words that are dragged over go out of the film, and the lines behind the cut stay', async () => {
  await expect.element(page.getByText('Click a word to jump there; drag to select.')).toBeVisible()
  // The drag crosses the line end and takes in 'at', 'dusk' and 'Then', from 2 to 5 seconds. That
  // is 90 frames from frame 60 on, which leaves 210.
  await userEvent.dragAndDrop(word('at'), word('Then'))
  await expect.element(page.getByText('3 words selected')).toBeVisible()
  await userEvent.click(page.getByRole('button', { name: 'Delete', exact: true }))
  expect(spansOnTrack('V1')).toEqual([
    [0, 60],
    [60, 210],
  ])
  // The playhead is left at the cut.
  expect(PlaybackStore.getState().currentFrame).toBe(60)
  await expect.element(word('cut')).toBeVisible()

  await userEvent.click(word('film'))
  // After the first cut 'film' is followed by 'we', although they were recorded four seconds
  // apart. Two words of 30 frames each go, so 210 becomes 150.
  await userEvent.keyboard('{Shift>}{ArrowRight}{/Shift}{Delete}')
  expect(spansOnTrack('V1')).toEqual([
    [0, 30],
    [30, 150],
  ])
  // Each deletion is one undo step, however many words and lines it touched.
  stepEditorHistory('undo')
  stepEditorHistory('undo')
  expect([spansOnTrack('V1'), lines()]).toEqual([[[0, 300]], ['We film at dusk', 'Then we cut']])
})

test('a line moves and ends where its fields say, as far as its neighbour lets it', async () => {
  await userEvent.click(page.getByRole('button', { name: 'Select caption 1' }))
  await userEvent.click(page.getByRole('button', { name: 'Timing' }))
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Line end' }), '3.5')
  await userEvent.keyboard('{Enter}')
  const last = () => captions().transcript.cues[0]!.words!.at(-1)!
  // The end of a line is the end of its last word, whose start does not move.
  expect(last()).toMatchObject({ startSeconds: 3, endSeconds: 3.5 })
  // The next line begins at 4 seconds, so an end of 9 is held there instead of being refused.
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Line end' }), '9')
  await userEvent.keyboard('{Enter}')
  expect(last().endSeconds).toBeCloseTo(4)
  expect(steps()).toBe(2)
})

describe('the look', () => {
  test('is picked from tiles that draw it, and replaces what was changed of the one before', async () => {
    await userEvent.click(page.getByRole('radio', { name: 'Style' }))
    await userEvent.click(page.getByRole('radio', { name: 'Customize' }))
    await userEvent.click(page.getByRole('radio', { name: 'AA', exact: true }))
    expect(captions().captionPresentation?.casing).toBe('upper')
    await userEvent.click(page.getByRole('radio', { name: 'Templates' }))
    const tile = page.getByRole('button', { name: 'Heritage Vanguard' })
    // The tile draws its picture after it appears and marks it when done, so the test waits for
    // the mark.
    await expect.poll(() => tile.element().querySelector('img')?.dataset.drawn).toBe('true')
    await userEvent.click(tile)
    await expect.element(tile).toHaveAttribute('aria-pressed', 'true')
    // Compares the whole object, so a leftover of the upper casing chosen above would fail here.
    expect(captions().captionPresentation).toEqual({ recipeId: 'heritage-punch', recipeVersion: 1 })
    expect(steps()).toBe(2)
  })

  test('can be drawn by a graphic, until a look of the captions takes its place', async () => {
    CurrentProjectStore.setState({ currentProject: { id: 'project' } as Project })
    await userEvent.click(page.getByRole('radio', { name: 'Style' }))
    await userEvent.click(page.getByRole('button', { name: 'Sweep' }))
    const drawnBy = () => captions().transcript.cues.map((cue) => cue.drawnBy !== undefined)
    const graphics = () => ItemsStore.getState().items.filter(({ type }) => type === 'graphic')
    // The graphic is added some time after the click. One graphic draws both lines.
    await expect.poll(() => graphics().length).toBe(1)
    expect(graphics()[0]).toMatchObject({ captionLook: { look: 'html-sweep', cueIds: ['a', 'b'] } })
    await userEvent.click(page.getByRole('button', { name: 'Heritage Vanguard' }))
    await expect.poll(() => graphics().length).toBe(0)
    // Going back to a caption look removes the graphic and the marks on the cues in a single undo
    // step, the second after choosing the graphic.
    expect([drawnBy(), steps()]).toEqual([[false, false], 2])
  })

  test('of a single word is its own', async () => {
    await userEvent.click(word('film'), { button: 'right' })
    await userEvent.click(page.getByRole('button', { name: 'Style this word' }))
    await userEvent.click(page.getByRole('switch', { name: 'Underline' }))
    // Only the second word, 'film', carries a style; the others have none of their own rather than
    // a copy.
    expect(captions().transcript.cues[0]!.words!.map(({ style }) => style)).toEqual([
      undefined,
      { underline: true },
      undefined,
      undefined,
    ])
    // Templates belong to whole captions and are not offered for a word.
    await expect.element(page.getByRole('radio', { name: 'Templates' })).not.toBeInTheDocument()
  })
})

test('subtitles of a file are moved, timed and corrected as they are', async () => {
  // These cues have no words, so their times exist for the line as a whole only.
  const cue = (id: string, startSeconds: number, text: string) => ({
    id,
    startSeconds,
    endSeconds: startSeconds + 1,
    text,
  })
  // Cue times count from the start of the item. With the item at frame 30, a cue at 0 seconds
  // appears one second into the film.
  const subtitles: CaptionItem = {
    ...captions(),
    transcript: undefined,
    captionPresentation: undefined,
    from: 30,
    durationInFrames: 120,
    source: { type: 'subtitle-import' },
    cues: [cue('a', 0, 'Dann rief die erste\nKundin <i>an</i>'), cue('b', 3, 'Gut')],
  }
  fillTimeline({ items: [makeClip('film', 'V1', 0, 300, { mediaId: subtitles.mediaId }), subtitles] })
  const shown = () => ItemsStore.getState().itemById.get(subtitles.id) as CaptionItem
  SelectionStore.getState().selectItems([subtitles.id])
  await userEvent.click(page.getByRole('button', { name: 'Select caption 1' }))
  await userEvent.click(page.getByRole('button', { name: 'Timing' }))
  // The field speaks in film time: 0.5 seconds is frame 15. The item starts 15 frames earlier and
  // grows from 120 to 135, so its end stays at frame 150.
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Line start' }), '0.5')
  await userEvent.keyboard('{Enter}')
  await userEvent.fill(page.getByRole('spinbutton', { name: 'Line end' }), '9')
  await userEvent.keyboard('{Enter}')
  expect([shown().from, shown().durationInFrames]).toEqual([15, 135])
  // The first cue still begins at 0, while the second goes from 3 to 3.5 to stay put in the film.
  // The asked end of 9 seconds stops at that neighbour.
  expect(shown().cues.map(({ startSeconds, endSeconds }) => [startSeconds, endSeconds])).toEqual([
    [0, 3.5],
    [3.5, 4.5],
  ])

  await userEvent.click(page.getByRole('radio', { name: 'Style' }))
  await userEvent.click(page.getByRole('radio', { name: 'Customize' }))
  await userEvent.click(page.getByRole('button', { name: 'Caption', exact: true }))
  await userEvent.click(page.getByRole('slider', { name: 'Y position' }))
  await userEvent.keyboard('{ArrowUp}')
  await expect.poll(() => shown().captionPresentation?.position).toBeDefined()
  // Every text measures 10 wide on a frame of 2000, so no line wraps for lack of room and the only
  // break is the one from the file.
  const measurer = { measure: () => 10, fontMetrics: () => ({ ascent: 8, descent: 2 }) } as never
  const { words } = captionPageAt(shown(), shown().cues[0]!, 1, { width: 2000, height: 500 }, measurer)!
  expect(words.map(({ text }) => text).join(' ')).toBe('Dann rief die erste Kundin an')
  // One colour throughout means that no word is singled out while the line is shown.
  expect(new Set(words.map(({ style }) => style.color)).size).toBe(1)
  // The newline becomes a break after 'erste', the fourth word, and the tag becomes italics on
  // 'an' alone.
  expect(words.map(({ breakAfter, style }) => [breakAfter, style.fontStyle])).toEqual([
    ...Array(3).fill([undefined, 'normal']),
    ['line', 'normal'],
    [undefined, 'normal'],
    [undefined, 'italic'],
  ])
})

test('a message to the assistant can be about a word and about what is said', async () => {
  vi.stubGlobal('quobrixDesktop', { agents: () => {} })
  const stopFollowing = followSelectedPart()
  await userEvent.click(word('dusk'))
  const { id: itemId } = captions()
  // a3 is the fourth word of the first cue, by the ids given in the setup.
  const dusk = { kind: 'caption', itemId, cueId: 'a', wordId: 'a3' }
  expect(nextMessageTargets()).toEqual([dusk])

  await userEvent.click(page.getByRole('button', { name: 'Caption settings for Then we cut' }), {
    force: true,
  })
  await userEvent.click(page.getByRole('button', { name: 'Ask about these words' }))
  // A phrase is described by its clip, text and seconds, not by caption ids.
  const phrase = { kind: 'phrase', clipId: 'shot', text: 'Then we cut', startSeconds: 4, endSeconds: 7 }
  // Asking about a line adds to the word that is still selected instead of replacing it.
  expect(nextMessageTargets()).toEqual([dusk, phrase])
  stopFollowing()
  vi.unstubAllGlobals()
})

test('a project without captions says so, whatever is selected', async () => {
  // The panel is already showing captions at this point and has to notice that they are gone.
  fillTimeline({ items: [makeClip('shot', 'V1', 0, 300)] })
  SelectionStore.getState().selectItems(['shot'])
  await expect.element(page.getByText('This clip has no captions yet.')).toBeVisible()
  // The clip stays selected, so the other text can only come from the change of scope.
  await page.getByRole('radio', { name: 'Whole project' }).click()
  await expect.element(page.getByText('No captions in this project yet.')).toBeVisible()
  await expect.element(page.getByRole('button', { name: 'Write a title by hand' })).toBeVisible()
})
