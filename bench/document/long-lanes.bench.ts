/*
 * Measures splitting, trimming and moving a clip that has a key on each of its 18,000 frames, in a
 * timeline of 5,000 clips. Each round undoes its edit, so all rounds start from the same document.
 */
import { bench } from 'vitest'
import { HistoryStore, stepEditorHistory } from '@/document/core/history'
import { fillTimeline, makeClip } from '@/document/core/timeline-fixture'
import type { ItemKeyframes } from '@/document/records'
import { moveItem } from '@/editing/clips/move'
import { splitItem } from '@/editing/clips/split'
import { trimItem } from '@/editing/clips/trim'
import { wireEdits } from '@/wire-edits'

const KEYS = 18_000

/** Ten minutes of handheld footage with a key on every frame, and 4,999 other clips. */
function fillFilm(): void {
  const others = Array.from({ length: 4999 }, (_, at) =>
    makeClip(`other${at}`, `V${2 + (at % 20)}`, Math.floor(at / 20) * 70, Math.floor(at / 20) * 70 + 60),
  )
  const keys = Array.from({ length: KEYS }, (_, frame) => {
    return { id: `key${frame}`, frame, value: frame % 90, easing: 'linear' as const }
  })
  const keyframes: ItemKeyframes = { itemId: 'shot', properties: [{ property: 'x', keyframes: keys }] }
  fillTimeline({ items: [makeClip('shot', 'V1', 0, KEYS), ...others], keyframes: [keyframes] })
}

wireEdits()
fillFilm()

/**
 * The history is cleared after the undo, so steps do not pile up from round to round.
 */
const undone = (edit: () => void) => () => {
  edit()
  stepEditorHistory('undo')
  HistoryStore.getState().clearHistory()
}

let turn = 0
/**
 * Gives 100 to 17,099, inside the clip of 18,000 frames, and a new place each time.
 */
const frame = () => 100 + (turn++ % 17_000)

bench(
  'split a clip with 18,000 keys and undo: aim 16 ms',
  undone(() => splitItem('shot', frame())),
)
bench(
  'trim its start and undo: aim 16 ms',
  undone(() => trimItem('shot', 'start', frame())),
)
bench(
  'move it and undo: aim 16 ms',
  undone(() => moveItem('shot', frame())),
)
