import type { CompiledShader, ShaderReport } from '../records'
import { deviceLossBreaker } from './device-loss-breaker'
import { newShaderReport } from './shader-reports'

/** Whoever admits shaders on the page's device. */
interface ShaderReporter {
  report(custom: CompiledShader['custom']): ShaderReport | null
  runAnyway(shader: CompiledShader): void
}

let reporter: ShaderReporter | null = null
const listeners = new Set<() => void>()
let changes = 0

/** The latest word; before a shader was tried on the GPU, what its text tells. */
export function shaderStatus({ custom }: CompiledShader): ShaderReport {
  const report = reporter?.report(custom)
  if (report) return report
  const fault = custom.issues.find(({ severity }) => severity === 'error')
  return fault
    ? { ...newShaderReport(custom, 'error'), code: fault.code, message: fault.message }
    : newShaderReport(custom, 'compiling')
}

export function subscribeShaderStatus(listener: () => void): () => void {
  listeners.add(listener)
  return () => listeners.delete(listener)
}

/** Grows with every change, which a view that was slow to appear would miss otherwise. */
export function shaderStatusChanges(): number {
  return changes
}

export function notifyShaderStatusChanged(): void {
  changes++
  for (const listener of listeners) listener()
}

/** Each new device brings its own. */
export function setShaderReporter(next: ShaderReporter): void {
  reporter = next
}

/** "Run anyway": the shader is tried afresh. */
export function liftShaderQuarantine(shader: CompiledShader): void {
  reporter?.runAnyway(shader)
}

/** Turns drawing on again after two lost devices turned it off. */
export function resumeCustomShaders(): void {
  deviceLossBreaker.reset()
  notifyShaderStatusChanged()
}
