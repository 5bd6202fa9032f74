import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import type { z } from 'zod'
import { refuseInvalid } from '@/executor/core/errors'

/** Refuses what the schema finds wrong, in the sentences that a wrong call gets. */
export function parseSource<Schema extends z.ZodType>(schema: Schema, value: unknown): z.output<Schema> {
  const read = schema.safeParse(value)
  if (read.success) return read.data
  const mistakes = tellSchemaIssues(read.error.issues, { schema, input: value })
  return refuseInvalid(mistakes.map(({ message }) => message).join(' '))
}
