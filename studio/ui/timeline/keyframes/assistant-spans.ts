/*
 * Works out which frames an assistant covers for the selected keys, and puts a refused run into
 * words.
 */
import type { KeyframeAssistant } from '@/animation/drivers/keyframe-assistant'
import { translate } from '@/base/translate'
import type { KeyframeRef } from '@/editing/records'
import type { KeySheet } from './key-sheet'

/** From the first to the last selected key of each row. */
export function assistantSpans(
  { metaById }: KeySheet,
  refs: readonly KeyframeRef[],
): { property: string; from: number; to: number }[] {
  const spans = new Map<string, { property: string; from: number; to: number }>()
  for (const { property, keyframeId } of refs) {
    const frame = metaById.get(keyframeId)?.keyframe.frame
    // An id that the sheet does not know adds nothing, so a property with no known key gets no
    // span.
    if (frame === undefined) continue
    const known = spans.get(property)
    // Keys at 30, 10 and 20 give 10 to 30 in whatever order they come; a single key gives equal
    // ends.
    spans.set(property, {
      property,
      from: Math.min(frame, known?.from ?? frame),
      to: Math.max(frame, known?.to ?? frame),
    })
  }
  return [...spans.values()]
}

const REFUSAL_KEYS: ReadonlyMap<string, string> = new Map([
  ['too-few-keys', 'needTwoKeys'],
  ['no-lane', 'needTwoKeys'],
  ['not-numeric', 'numbersOnly'],
  ['scale-only', 'scaleOnly'],
  ['scale-crosses-zero', 'scaleCrossesZero'],
  ['splits-roving', 'splitsRoving'],
])

export function assistantRefusalMessage(type: KeyframeAssistant['type'], reason: string): string {
  // Used for a reason that the table does not list, so the user still gets a message.
  const fallback = type === 'wiggle' ? 'spanTooShort' : 'nothingToSmooth'
  return translate(`timeline.keyframeEditor.assistant.${REFUSAL_KEYS.get(reason) ?? fallback}`)
}
