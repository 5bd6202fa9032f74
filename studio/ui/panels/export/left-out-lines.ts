import { toldText } from '@/base/text-error'
import type { RenderQueueJob } from '@/media/records'

/** What the film lacks or shows otherwise, and why, by the names of its layers. All pieces of one video are one line. */
export function leftOutLines(job: RenderQueueJob): { label: string; reason: string }[] {
  const items = job.output?.leftOut ?? []
  const lines = new Map(items.map((item) => [`${item.label} ${item.reason.message}`, item]))
  return Array.from(lines.values(), ({ label, reason }) => ({
    label,
    reason: toldText(reason),
  }))
}
