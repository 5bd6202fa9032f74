import type { z } from 'zod'

export type ToolArguments =
  { success: true; data: Record<string, unknown> } | { success: false; issues: readonly z.core.$ZodIssue[] }

/** More values can hold more mistakes than anybody reads, and listing them takes seconds. */
const MOST_VALUES_TO_LIST = 5_000

/** The library knows it, though its types don't. */
const UP_TO_THE_FIRST_MISTAKE = { abortEarly: true } as z.core.ParseContext<z.core.$ZodIssue>

/** Checks the arguments of a tool and fills in their defaults; refuses hostile ones quickly and never throws. */
export function parseToolArgs(toolSchema: z.ZodType, args: unknown): ToolArguments {
  try {
    const parsed = toolSchema.safeParse(args, UP_TO_THE_FIRST_MISTAKE)
    if (parsed.success) return { success: true, data: parsed.data as Record<string, unknown> }
    const listed = holdsMoreThan(MOST_VALUES_TO_LIST, args) ? parsed : toolSchema.safeParse(args)
    return { success: false, issues: (listed.error ?? parsed.error).issues }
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

function holdsMoreThan(most: number, value: unknown): boolean {
  const waiting = [value]
  for (let count = 0; waiting.length > 0; count++) {
    if (count + waiting.length > most) return true
    const next = waiting.pop()
    if (typeof next === 'object' && next !== null) {
      for (const member of Object.values(next)) waiting.push(member)
    }
  }
  return false
}
