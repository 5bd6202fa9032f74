import { tellSchemaIssues } from '@quobrix/agent-core/wording/issues'
import {
  createExpressionSandbox,
  type ExpressionSandbox,
  exportedFunction,
} from '@/animation/drivers/expression-sandbox'
import { firstOf } from '@/base/known-entries'
import type { Canvas } from '@/document/records'
import type { PlanIssue } from '../records'
import { type ScenePlan, scenePlanSchema } from './plan-schema'
import languageModule from './scene-language.js?raw'

export type ScriptFailure = { ok: false; code?: string; message: string; issues: PlanIssue[] }

/** Of its own, so that a script that is stopped drops no compiled expressions. */
let sandbox: Promise<ExpressionSandbox> | undefined

/** The plan that a scene script makes; it sees the canvas, the length and its settings, and nothing else. */
export async function evaluatePlanScript(
  source: string,
  { canvas, duration, values = {} }: { canvas: Canvas; duration: number; values?: object },
): Promise<{ ok: true; plan: ScenePlan } | ScriptFailure> {
  sandbox ??= createExpressionSandbox({ prelude: exportedFunction(languageModule) })
  const { width, height, fps } = canvas
  const inputs = { canvas: { width, height, fps }, duration, __values: values }
  const answer = (await sandbox).evaluate(`__run(${JSON.stringify(source)})`, { inputs, seed: 0 })
  if (!answer.ok) return { ...answer, issues: [] }
  const read = scenePlanSchema.safeParse(answer.value)
  if (read.success) return { ok: true, plan: read.data }
  const issues = tellSchemaIssues(read.error.issues, { schema: scenePlanSchema, input: answer.value })
  const told = issues.map(({ pointer, message, code }) => ({ pointer, message, code }))
  return { ok: false, code: 'plan', message: firstOf(told).message, issues: told }
}
