/*
 * Keeps a reduced copy of each job in this device's storage, in a separate list for each account.
 * New lists are merged with the stored one, up to a fixed number.
 */
import { z } from 'zod'
import { keepValue, storedList } from '@/base/stored-value'
import { currentAccount } from '@/storage/session'
import type { GenerationJob } from './records'

const keptJobSchema = z.object({
  id: z.string(),
  prompt: z.string(),
  projectId: z.string().nullable(),
  imported: z.record(z.string(), z.string()),
  idempotencyKey: z.string().optional(),
  params: z.record(z.string(), z.union([z.string(), z.number(), z.boolean()])).optional(),
  references: z.array(z.object({ input: z.string(), mediaId: z.string() })),
})

/** What only this device knows of a job: the service keeps its state and its outputs. */
type KeptJob = z.infer<typeof keptJobSchema>

const MOST_JOBS = 200

export function keptJobs(): KeptJob[] {
  return storedList(storageKey(), (job) => keptJobSchema.safeParse(job).data) ?? []
}

/** Jobs that are no longer listed stay known. */
export function keepJobs(jobs: readonly GenerationJob[]): void {
  // An empty list writes nothing, so it cannot wipe what is stored.
  if (jobs.length === 0) return
  const listed = new Set(jobs.map(({ id }) => id))
  const others = keptJobs().filter(({ id }) => !listed.has(id))
  const known = jobs.map((job) => keptJobSchema.parse(job))
  // Listed jobs come first, so the cut falls on the others: 150 listed and 80 others leave 50 of
  // the others.
  keepValue(storageKey(), [...known, ...others].slice(0, MOST_JOBS))
}

function storageKey(): string {
  return `quobrix-studio:generations:${currentAccount()?.key ?? 'device'}`
}
