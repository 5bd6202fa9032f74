import { secondsToFrames } from '@/base/seconds-to-frames'
import { seededRandom } from '@/base/seeded-random'
import type { TextAnimator, TextChange, TextItem, TextSpan } from '@/document/records'
import { MAX_TEXT_CHANGES } from '@/document/records/text'
import { staggerTiming, textLines, textUnits } from './text-units'

/** The share of its motion after which a unit shows its own letters. */
const SETTLE_SHARE = 0.7
const SHORTEST_STEP_SECONDS = 0.05
const SUBSTITUTES = 'ABCDEFGHKLMNPRSTUVXYZ0123456789#%&*+=?'

/** Words whose letters change until their unit has come in; nothing without a stagger, units or room for them. */
export function decodeChangesForAnimator(
  item: TextItem,
  animator: TextAnimator,
  seed: number,
  fps: number,
  limit = MAX_TEXT_CHANGES,
): TextChange[] | undefined {
  const selector = animator.selectors.find((entry) => entry.type === 'stagger')
  const most = Math.min(MAX_TEXT_CHANGES, limit)
  if (!selector || most < 2) return undefined
  const lines = textLines(item.text)
  const { starts, duration } = staggerTiming(selector, lines, item.durationInFrames)
  if (starts.length === 0) return undefined

  const { unitOf } = textUnits(lines, selector.basedOn)
  const settled = starts.map((start) => start + SETTLE_SHARE * duration)
  // Before the clip begins in a piece that was cut off, which goes on with the same letters.
  const first = Math.floor(Math.min(...starts))
  const last = Math.max(first + 1, Math.ceil(Math.max(...settled)))
  const step = Math.max(
    1,
    secondsToFrames(SHORTEST_STEP_SECONDS, fps),
    Math.ceil((last - first) / (most - 1)),
  )
  const changes: TextChange[] = []
  const addChange = (frame: number, letters: readonly string[]) => {
    const { spanLayout, textSpans } = item
    changes.push({
      id: `${animator.id}-change-${changes.length + 1}`,
      frame,
      text: letters.join(''),
      ...(textSpans && { textSpans: spansWith(textSpans, letters, spanLayout === 'inline') }),
      ...(spanLayout && { spanLayout }),
      ...(animator.source && { source: animator.source }),
    })
  }

  const letters = [...item.text]
  const units = unitOfLetters(letters, unitOf)
  for (let frame = first; frame < last; frame += step) {
    if (frame + step <= 0) continue
    const random = seededRandom(seed + (frame - first) * 7919)
    addChange(
      Math.max(0, frame),
      letters.map((letter, at) => {
        const unit = units[at]
        if (unit == null || settled[unit]! <= frame || !letter.trim()) return letter
        return SUBSTITUTES[Math.floor(random() * SUBSTITUTES.length)]!
      }),
    )
  }
  if (last > 0) addChange(last, letters)
  return changes
}

/** One entry a letter of the whole text; line breaks belong to no unit. */
function unitOfLetters(
  letters: readonly string[],
  unitOf: readonly (readonly (number | null)[])[],
): (number | null)[] {
  let line = 0
  let place = 0
  return letters.map((letter) => {
    if (letter === '\n') {
      line++
      place = 0
      return null
    }
    return unitOf[line]?.[place++] ?? null
  })
}

/** The letters in the spans of the ones that they stand for. */
function spansWith(spans: readonly TextSpan[], letters: readonly string[], isInline: boolean): TextSpan[] {
  let at = 0
  return spans.map((span) => {
    const end = at + [...span.text].length
    const text = letters.slice(at, end).join('')
    // Parts that are laid out by themselves stand on lines of their own.
    at = isInline ? end : end + 1
    return { ...span, text }
  })
}
