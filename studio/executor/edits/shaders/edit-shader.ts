/*
 * Turns a batch of shader operations into a plan that changes the project only when it is
 * committed. Imports are translated first, then the operations are planned in order against one
 * shared work record, the resulting uses are checked, and new or changed code is compiled and
 * tried. A fault on the way throws, so no plan comes back. The commit applies the collected steps
 * in the same order within one edit.
 */
import type { ShaderBatch, ShaderOperation } from '@quobrix/agent-core/operations/shaders'
import type { CapabilityCall } from '@quobrix/agent-core/records'
import { lookUp } from '@/base/known-entries'
import { ShadersStore } from '@/document/core/shaders-store'
import type { Canvas } from '@/document/records'
import { requestCachedDevice } from '@/gpu/device'
import type { ShaderReport } from '@/gpu/records'
import { compileShaderEffect } from '@/gpu/shaders/custom-shaders'
import type { ShaderImportResult } from '@/gpu/shaders/import/records'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { loadShaderLibrary } from '@/gpu/shaders/shader-library'
import { runAgentEdit } from '../../core/edit-transaction'
import { refuseInvalid } from '../../core/errors'
import type { HandlerContext, ToolPlan } from '../../records'
import { workingCanvas } from '../families'
import { atOperation, refuseField } from '../refusals'
import { applyStep, describeStep, type ShaderOutcome } from './shader-commit'
import { checkUsesAfter, planShaderOperation } from './shader-steps'
import type { ShaderWork } from './shader-work'

type ImportedShader = Extract<ShaderImportResult, { ok: true }>

const MAX_ISSUES = 8

export async function editShader(call: CapabilityCall, context: HandlerContext): Promise<ToolPlan> {
  const { summary, operations } = call.args as ShaderBatch
  const canvas = workingCanvas(call.scope.compositionId)
  const imports = await translateImports(operations, canvas)
  // The map is a fresh one built from the store, so entries added or dropped while planning don't
  // touch the project. The library is loaded only if an operation names it.
  const work: ShaderWork = {
    library: operations.some(namesLibrary) ? await loadShaderLibrary() : [],
    shaders: new Map(ShadersStore.getState().shaders.map((shader) => [shader.id, shader])),
    clientIds: new Map(),
    compile: new Set(),
    steps: [],
    sourceOf: new Map(),
  }
  for (const [index, operation] of operations.entries()) {
    // Later operations see what earlier ones left in work, such as a new client id or a removal.
    // atOperation ties a refusal to this index.
    atOperation(index, () => planShaderOperation(work, operation, index, imports.get(index)?.definition))
  }
  // Waits until the whole batch is planned, because a later operation can add or drop a use of a
  // shader changed earlier.
  checkUsesAfter(work)
  const shaders = await tryShaders(work, canvas)
  const warnings = [...imports.values()].flatMap(({ report }) => report.warnings)
  // Follows the last await: translating, loading and compiling take time, in which the call may
  // have gone out of date.
  context.assertCurrent()
  return {
    summary,
    details: [
      ...work.steps.map((step) => describeStep(step, work)),
      'Only the project’s shaders and the layers and transitions named change, as one Undo step. No media file, upload or paid work is involved.',
    ],
    commit: () =>
      runAgentEdit(call.callId, summary, () => {
        const outcome: ShaderOutcome = {
          updated: [],
          effects: [],
          layers: [],
          transitions: [],
          duplicated: [],
          removed: [],
        }
        for (const step of work.steps) applyStep(step, canvas, outcome)
        return { ...outcome, shaders, ...(warnings.length > 0 && { warnings }) }
      }),
  }
}

function namesLibrary(operation: ShaderOperation): boolean {
  // Some operations, such as an import, carry no shaderId, so the key is tested before its prefix.
  return 'shaderId' in operation && operation.shaderId.startsWith('library:')
}

/** By the index of the operation. The translator is large and comes with the first import. */
async function translateImports(
  operations: readonly ShaderOperation[],
  canvas: Canvas,
): Promise<Map<number, ImportedShader>> {
  // Operations that are not imports get no entry, so planning receives undefined for them. The
  // first import that fails ends the batch.
  const translated = new Map<number, ImportedShader>()
  for (const [index, operation] of operations.entries()) {
    if (operation.type !== 'import') continue
    const { type: _, clientId: _clientId, ...request } = operation
    const { importShaderSource } = await import('@/gpu/shaders/import/import-shader')
    const result = await importShaderSource({ ...request, canvas })
    if (result.ok) translated.set(index, result)
    else refuseIssues(result.issues, index)
  }
  return translated
}

/** Compiles what is new or changed, and lets it draw once where there is a GPU. */
async function tryShaders(work: ShaderWork, { width, height }: Canvas): Promise<object[]> {
  // A device is requested only if something needs compiling. Without one the code is still
  // compiled and its errors refused, but nothing is drawn and the list stays empty.
  const device = work.compile.size > 0 ? await requestCachedDevice() : null
  const tried: object[] = []
  for (const id of work.compile) {
    const index = work.sourceOf.get(id) ?? 0
    const compiled = compileShaderEffect(lookUp(work.shaders, id))
    // Only errors stop the batch here; issues of a lower severity pass.
    const faults = compiled.custom.issues.filter(({ severity }) => severity === 'error')
    if (faults.length > 0) refuseIssues(faults, index)
    if (!device) continue
    const report = await ShaderAdmission.forDevice(device).admit(compiled, width, height, 'preview')
    // Any state other than ready is a refusal, so what reaches the list below has drawn.
    if (report.state !== 'ready') refuseReport(report, index)
    const { state, predictedMs, warnings } = report
    tried.push({
      shaderId: id,
      state,
      ...(predictedMs && { predictedMs: Math.round(predictedMs) }),
      warnings,
    })
  }
  return tried
}

function refuseReport({ name, state, code, message, issues }: ShaderReport, index: number): never {
  // Detailed issues win over the general message. Without them the code falls back to the state,
  // so an error still has a code.
  if (issues.length > 0) refuseIssues(issues, index)
  return refuseField({
    code: code ?? state,
    pointer: `/operations/${index}/source`,
    message: message ?? `${name} does not draw here: ${state}.`,
  })
}

function refuseIssues(
  issues: readonly { code: string; message: string; line?: number; column?: number }[],
  index: number,
): never {
  const errors = issues.slice(0, MAX_ISSUES).map(({ code, message, line, column }) => ({
    code,
    pointer: `/operations/${index}/source`,
    message: line === undefined ? message : `${line}:${column ?? 1} ${message}`,
  }))
  return refuseInvalid(errors[0]?.message ?? 'The shader cannot be used.', { errors })
}
