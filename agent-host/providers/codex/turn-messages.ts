import { z } from 'zod'
import { codexItemSchema } from './items'

/** What is asked of a thread and its turns. */
export const TURN_REQUESTS = {
  startThread: 'thread/start',
  startTurn: 'turn/start',
  steer: 'turn/steer',
  interrupt: 'turn/interrupt',
} as const

const text = z.string()

/** What Codex tells while a turn runs, by its method. */
export const turnNotices = {
  'item/started': z.object({ item: codexItemSchema }),
  'item/completed': z.object({ item: codexItemSchema }),
  /** More of a message. */
  'item/text': z.object({ itemId: text, text }),
  'turn/plan': z.object({
    steps: z.array(z.object({ title: text, status: z.enum(['pending', 'in_progress', 'completed']) })),
  }),
  'turn/usage': z.object({
    usage: z.object({
      inputTokens: z.number().optional(),
      outputTokens: z.number().optional(),
      cacheReadTokens: z.number().optional(),
      reasoningTokens: z.number().optional(),
    }),
  }),
  'turn/completed': z.object({ status: text.nullish(), error: z.unknown().optional() }),
}

export type TurnNotice = {
  [Method in keyof typeof turnNotices]: {
    method: Method
    params: z.infer<(typeof turnNotices)[Method]>
  }
}[keyof typeof turnNotices]

/** Nothing for notices that this client has no use for. */
export function readTurnNotice(method: string, params: unknown): TurnNotice | undefined {
  if (!Object.hasOwn(turnNotices, method)) return undefined
  return { method, params: turnNotices[method as keyof typeof turnNotices].parse(params) } as TurnNotice
}

const madeSchema = z.object({ id: text })

/** The id of what a request made. */
export function madeId(result: unknown): string {
  return madeSchema.parse(result).id
}
