import type { z } from 'zod'
import { MAX_BATCH_OPERATIONS } from '../operations/shared-fields'
import { operationSchemaOf } from './command-record'
import { isJsonObject } from './host'

export type ToolArguments =
  { success: true; data: Record<string, unknown> } | { success: false; issues: readonly z.core.$ZodIssue[] }

/** Nobody reads more of them. */
const ENOUGH_ISSUES = 20

/** Checks the arguments of a tool and fills in their defaults; refuses hostile ones quickly and never throws. */
export function parseToolArgs(toolSchema: z.ZodType, args: unknown): ToolArguments {
  try {
    const parsed = toolSchema.safeParse(withoutRest(toolSchema, args))
    if (parsed.success) return { success: true, data: parsed.data as Record<string, unknown> }
    return { success: false, issues: parsed.error.issues }
  } catch (error) {
    if (!(error instanceof RangeError)) throw error
    return {
      success: false,
      issues: [
        {
          code: 'custom',
          path: [],
          message: 'Too much is wrong with the arguments to list it.',
          input: args,
        },
      ],
    }
  }
}

/** Leaves out the operations that follow once enough is wrong; thousands of mistakes take seconds to list. */
function withoutRest(toolSchema: z.ZodType, args: unknown): unknown {
  const schema = operationSchemaOf(toolSchema)
  if (!schema || !isJsonObject(args)) return args
  const { operations } = args
  if (!Array.isArray(operations) || operations.length > MAX_BATCH_OPERATIONS) return args
  let issues = 0
  const last = operations.findIndex((operation) => {
    issues += schema.safeParse(operation).error?.issues.length ?? 0
    return issues >= ENOUGH_ISSUES
  })
  return last < 0 ? args : { ...args, operations: operations.slice(0, last + 1) }
}
