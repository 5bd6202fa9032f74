/*
 * Runs the source of a scene script in a sandbox and checks the value it returns against the plan
 * schema. The sandbox is made at the first call with the scene language as its prelude, and later
 * calls share it. A script that fails to run and a plan that fails the schema both come back as a
 * `ScriptFailure`, not as an exception.
 */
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
import { ANIM_FUNCTIONS, SCRIPT_BUILDERS } from './script-functions'

export type ScriptFailure = { ok: false; code?: string; message: string; issues: PlanIssue[] }

const LANGUAGE = `() => ${exportedFunction(languageModule)}(${JSON.stringify(SCRIPT_BUILDERS)}, ${JSON.stringify(ANIM_FUNCTIONS)})`

/** Names that other languages have for an option. */
const ALIASES = new Map([
  ['size', 'fontSize'],
  ['font', 'fontFamily'],
  ['weight', 'fontWeight'],
  ['delay', 'at'],
  ['time', 'at'],
  ['start', 'at'],
  ['spacing', 'gap'],
  ['borderradius', 'radius'],
  ['cornerradius', 'radius'],
  ['color', 'fill'],
  ['fill', 'color'],
  ['alpha', 'opacity'],
  ['rotate', 'rotation'],
])

/** Of its own, so that a script that is stopped drops no compiled expressions. */
let sandbox: Promise<ExpressionSandbox> | undefined

/** The plan that a scene script makes; it sees the canvas, the length and its settings, and nothing else. */
export async function evaluatePlanScript(
  source: string,
  { canvas, duration, values = {} }: { canvas: Canvas; duration: number; values?: object },
): Promise<{ ok: true; plan: ScenePlan } | ScriptFailure> {
  // Keeps the promise, not the sandbox, so calls that arrive while it is being made wait for the
  // same one.
  sandbox ??= createExpressionSandbox({ prelude: LANGUAGE })
  const { width, height, fps } = canvas
  const inputs = { canvas: { width, height, fps }, duration, __values: values }
  // `JSON.stringify` turns the source into one string literal, so its quotes and line breaks
  // survive. The fixed seed makes random numbers repeat from run to run.
  const answer = (await sandbox).evaluate(`__run(${JSON.stringify(source)})`, { inputs, seed: 0 })
  // The script gave no plan here, so there are no places in one to point at.
  if (!answer.ok) return { ...answer, issues: [] }
  const read = scenePlanSchema.safeParse(answer.value)
  if (read.success) return { ok: true, plan: read.data }
  const issues = tellSchemaIssues(read.error.issues, {
    schema: scenePlanSchema,
    input: answer.value,
    aliases: ALIASES,
  })
  const told = issues.map(({ pointer, message, code }) => ({ pointer, message, code }))
  return { ok: false, code: 'plan', message: firstOf(told).message, issues: told }
}
