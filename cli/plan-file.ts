/*
 * Reads the plan saved in a project file, checks it against the schema and has describePlan word
 * the answer; a plan that doesn't fit gives an error status instead of a throw.
 */
import { describePlan } from '@quobrix/agent-core/plan/figures'
import { projectPlanSchema } from '@quobrix/agent-core/plan/records'
import type { ReceiptStatus } from '@quobrix/agent-core/records'
import { loadProjectFile } from '@/headless/lib/workspace'
import { settings } from './settings'

/** The saved plan of a project, or one of its versions. */
export function readPlanFile(
  projectFile: string,
  options: { version?: number; versions?: boolean },
): { status: ReceiptStatus; summary: string; data?: unknown } {
  const stored = loadProjectFile(projectFile).project.timeline?.plan
  // A null plan counts as missing, since optional() lets only undefined through.
  const plan = projectPlanSchema.optional().safeParse(stored ?? undefined)
  if (plan.success) return { status: 'success', ...describePlan(plan.data, settings.prices, options) }
  const summary = "The project's plan could not be read; open the project in Quobrix to repair it."
  return { status: 'error', summary }
}
