import type { HotkeyCommand } from '@/base/hotkeys'
import { type TextIn, translate, translateOr } from '@/base/translate'

/** A step has words of its own or those of its command. */
export type StepName = TextIn<'history'> | HotkeyCommand | 'UPDATE_TRANSFORMS'

/** What a step is called in lists of steps and beside undo. */
export function historyLabel(type: StepName, payload: Readonly<Record<string, unknown>>): string {
  if (type === 'UPDATE_TRANSFORMS') return transformUndoLabel(payload)
  if (typeof payload.summary === 'string' && payload.summary) return payload.summary
  return translateOr(`history.${type as string}`, translateOr(`hotkeys.commands.${type as string}`, type))
}

const TRANSFORMS = ['move', 'resize', 'rotate', 'opacity', 'corner_radius'] as const

function transformUndoLabel({ operation, count }: Readonly<Record<string, unknown>>): string {
  const known = TRANSFORMS.find((name) => name === operation) ?? 'transform'
  return translate(`history.transform.${known}`, { count: typeof count === 'number' ? count : 1 })
}
