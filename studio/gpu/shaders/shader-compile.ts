/*
 * Builds a GPU program from a wrapped shader in two stages, first the module, then its pipelines,
 * each under a validation error scope of its own. WGSL errors end the work after the first stage,
 * as issues placed in the user's own lines. A refusal by the device in either stage becomes a
 * report that may pass, so the caller can tell a faulty shader from a GPU in trouble. On success
 * the program starts with empty maps and zero counters, and the probe pipeline is handed over
 * beside it.
 */
import type { CompiledShader, ShaderIssue, ShaderReport, WrappedShader } from '../records'
import type { PlainProgram, ShaderProgram, ShaderProgramGraph } from './records'
import { shaderBindings } from './shader-bindings'
import { createInputSamplers, createProgramGraph, createShaderPipelines } from './shader-program'
import { errorReport } from './shader-reports'

/**
 * Longest wait, in milliseconds, for the device to report its loss after the pipelines failed.
 */
const SETTLE_MS = 250
const DISCARD_BYTES = 4

type ShaderCompilation =
  /** The pipeline that probes draw with is missing where the shader has passes. */
  | { program: ShaderProgram; probePipeline?: GPURenderPipeline }
  /** A compile error is final; other failures may pass. */
  | { report: ShaderReport; mayPass: boolean }

export async function compileShader(
  device: GPUDevice,
  custom: CompiledShader['custom'],
): Promise<ShaderCompilation> {
  const label = `shader-${custom.shaderId}`
  device.pushErrorScope('validation')
  const module = device.createShaderModule({ label, code: custom.wrapped.code })
  // Both calls start before the await, so the scope closes in the same turn that opened it and
  // takes in no errors from other work on the device.
  const [{ messages }, refusal] = await Promise.all([module.getCompilationInfo(), device.popErrorScope()])
  const faults = messages
    .filter(({ type }) => type === 'error')
    .map((fault) => toIssue(fault, custom.wrapped))
  if (faults[0]) {
    const report = errorReport(custom, 'shader_compile_error', faults[0].message)
    return { report: { ...report, issues: [...custom.issues, ...faults] }, mayPass: false }
  }
  if (refusal) return refuse(custom, refusal.message)

  device.pushErrorScope('validation')
  // The catch turns a rejection into a value. Promise.all then still waits for the error scope,
  // whose message is preferred in the report.
  const pipelines = createPipelines(device, module, custom, label).catch((error: Error) => error)
  const [made, problem] = await Promise.all([pipelines, device.popErrorScope()])
  if (made instanceof Error || problem) {
    // A refusal may be the first sign of a lost device.
    await Promise.race([device.lost, new Promise((resolve) => setTimeout(resolve, SETTLE_MS))])
    return refuse(custom, problem?.message ?? (made as Error).message)
  }
  const { probe: probePipeline, ...resources } = made
  const program: ShaderProgram = {
    ...resources,
    hash: custom.hash,
    name: custom.name,
    inputSamplers: createInputSamplers(device, custom.inputs),
    controls: custom.wrapped.layout.fields.map(({ control }) => control),
    rate: 0,
    probedPixels: 0,
    envelopes: new Map(),
    preparing: new Map(),
    schedules: new Map(),
    refusals: new Map(),
    strikes: 0,
    reprobing: false,
    cleanRun: 0,
  }
  return { program, probePipeline }
}

async function createPipelines(
  device: GPUDevice,
  module: GPUShaderModule,
  { kind, inputs, plan, wrapped }: CompiledShader['custom'],
  label: string,
): Promise<
  | (PlainProgram & { probe: GPURenderPipeline; discards?: GPUBuffer })
  | { graph: ShaderProgramGraph; probe?: undefined }
> {
  if (plan) return { graph: await createProgramGraph(device, module, plan, label) }
  const bindings = shaderBindings(kind, inputs.length, wrapped.discards)
  const pipelines = await createShaderPipelines(device, module, bindings, label)
  if (!wrapped.discards) return pipelines
  const usage = GPUBufferUsage.STORAGE | GPUBufferUsage.COPY_SRC | GPUBufferUsage.COPY_DST
  return {
    ...pipelines,
    discards: device.createBuffer({ label: `${label}-discards`, size: DISCARD_BYTES, usage }),
  }
}

function refuse(custom: CompiledShader['custom'], reason: string): ShaderCompilation {
  const message = `The GPU did not accept ${custom.name}: ${reason}`
  return { report: errorReport(custom, 'shader_compile_error', message), mayPass: true }
}

function toIssue({ message, lineNum, linePos }: GPUCompilationMessage, wrapped: WrappedShader): ShaderIssue {
  const position = userPosition(wrapped, lineNum, linePos)
  return { severity: 'error', code: 'shader_compile_error', message, ...position }
}

/** Leads a place in the generated code back to the user's; line 0 when it lies outside. */
function userPosition(
  { lineOffset, sourceLines, insertions }: Pick<WrappedShader, 'lineOffset' | 'sourceLines' | 'insertions'>,
  generatedLine: number,
  generatedColumn: number,
): { line: number; column: number } {
  const line = generatedLine - lineOffset
  if (line < 1 || line > sourceLines) return { line: 0, column: 0 }
  let column = generatedColumn
  // Takes inserted text off the column, one insertion after another. With 3 characters inserted at
  // column 5, column 12 becomes 9, while column 7, inside the insertion, falls back to 5. Each
  // later insertion is compared with the column already reduced.
  for (const insertion of insertions) {
    if (insertion.line !== line || column <= insertion.column) continue
    column = Math.max(insertion.column, column - insertion.length)
  }
  return { line, column }
}
