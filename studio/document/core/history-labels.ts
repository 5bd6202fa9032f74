import { capitalized } from '@quobrix/agent-core/wording/capitalized'
import { translate, translateOr } from '@/base/translate'

/** What a step is called in lists of steps and beside undo. Without words of its own it has those of its command. */
export function historyLabel(type: string, payload: Readonly<Record<string, unknown>>): string {
  if (type === 'UPDATE_TRANSFORMS') return transformUndoLabel(payload)
  if (typeof payload.summary === 'string' && payload.summary) return payload.summary
  const named = translateOr(`hotkeys.commands.${type}`, capitalized(type.toLowerCase().replaceAll('_', ' ')))
  return translateOr(`history.${type}`, named)
}

const TRANSFORMS = ['move', 'resize', 'rotate', 'opacity', 'corner_radius'] as const

function transformUndoLabel({ operation, count }: Readonly<Record<string, unknown>>): string {
  const known = TRANSFORMS.find((name) => name === operation) ?? 'transform'
  return translate(`history.transform.${known}`, { count: typeof count === 'number' ? count : 1 })
}
