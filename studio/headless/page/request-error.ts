import { ToolCallError } from '@/executor/core/errors'
import { ContractValidationError } from '../lib/contract'

/** A request that can't be met as it stands: the caller is answered a refusal. */
export class RequestError extends Error {
  override name = 'RequestError'
}

/** Loads and edits tell in plain sentences what is wrong with a request; any other error is a fault of the page. */
export function blameRequest<T>(work: () => T): T {
  try {
    return work()
  } catch (error) {
    const isSentence = error instanceof Error && error.constructor === Error
    if (isSentence || error instanceof ToolCallError || error instanceof ContractValidationError) {
      throw new RequestError(error.message, { cause: error })
    }
    throw error
  }
}
