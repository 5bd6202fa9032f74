import { messageOf } from '@quobrix/agent-core/message-of'
import { ToolCallError } from '@/executor/core/errors'
import type { EngineRefusal } from '../records'

/** What a tool refuses is answered, with its issues; the project is left as it was. */
export async function answerRefusals<Answer>(work: () => Promise<Answer>): Promise<Answer | EngineRefusal> {
  try {
    return await work()
  } catch (error) {
    const issues = error instanceof ToolCallError ? error.data?.errors : undefined
    const message = messageOf(error)
    return { ok: false, code: 'script_failed', message, ...(issues && { issues }) }
  }
}
