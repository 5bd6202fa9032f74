/*
 * Takes the shaders of a script from their declaration to a trial on the GPU.
 * `declareScriptShaders` compiles them and replaces handles in the nodes' effects with registered
 * types, gathering issues on the way. Once the scene has layers, `bindShaderInputs` uses the
 * resulting effects to point shader inputs at them. `requireDrawableShaders` then tries the
 * scene's new shaders and throws instead of returning issues.
 */
import { newId } from '@/base/ids'
import type { Canvas, CustomShaderDefinition, GpuEffectDefinition } from '@/document/records'
import { refuseInvalid } from '@/executor/core/errors'
import type { ScriptScene } from '@/executor/records'
import { requestCachedDevice } from '@/gpu/device'
import type { ShaderIssue, ShaderReport } from '@/gpu/records'
import { compileShaderEffect } from '@/gpu/shaders/custom-shaders'
import { ShaderAdmission } from '@/gpu/shaders/shader-admission'
import { findLibraryCopy, shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import type { PlanIssue } from '../records'
import type { CompileContext } from './compile-context'
import type { ScenePlan } from './plan-schema'

export interface ScriptShaders {
  /** With the types under which the effects are registered. */
  plan: ScenePlan
  /** What the project does not hold yet. */
  definitions: CustomShaderDefinition[]
  /**
   * By effect id, the same text that a node's effect gets as its type. Library copies the project
   * already holds are here too, though not among `definitions`.
   */
  effects: Map<string, GpuEffectDefinition>
  issues: PlanIssue[]
}

/**
 * An effect of type `shader:glow` means the shader declared under the handle `glow`.
 */
const HANDLE = 'shader:'
const MAX_TOLD_ISSUES = 4

export function declareScriptShaders(
  plan: ScenePlan,
  { shaderLibrary, projectShaders }: Pick<CompileContext, 'shaderLibrary' | 'projectShaders'>,
): ScriptShaders {
  const definitions: CustomShaderDefinition[] = []
  const effects = new Map<string, GpuEffectDefinition>()
  const typeByHandle = new Map<string, string>()
  const issues: PlanIssue[] = []
  // Maps the handle even when the shader has errors, so that nodes using it don't also complain of
  // an unknown name.
  const use = (handle: string, shader: CustomShaderDefinition) => {
    const effect = compileShaderEffect(shader)
    effects.set(effect.id, effect)
    typeByHandle.set(handle, effect.id)
    return effect.custom.issues.filter(({ severity }) => severity === 'error')
  }
  for (const [at, entry] of plan.shaders.entries()) {
    if ('library' in entry) {
      const pointer = `/shaders/${at}/library`
      const listed = shaderLibrary.find(({ id }) => id === entry.library)
      if (!listed) {
        const message = `No library shader ${entry.library}; list_finishing_options shaders lists them.`
        issues.push({ pointer, message })
      } else if (listed.kind === 'transition') {
        const message = `${listed.name} is a transition shader; draw it with edit_shader set_transition.`
        issues.push({ pointer, message })
      } else {
        // Looks through this script's own definitions as well: two entries for one library shader
        // share a single definition under two handles.
        const known = findLibraryCopy([...projectShaders, ...definitions], listed)
        const shader = known ?? shaderFromLibraryEntry(listed, newId())
        if (!known) definitions.push(shader)
        use(entry.handle, shader)
      }
      continue
    }
    const { handle, ...fields } = entry
    // The defaults stand before the entry's fields, so whatever the script gives replaces them.
    const shader: CustomShaderDefinition = {
      id: newId(),
      description: '',
      form: 'function',
      space: 'display',
      alpha: 'premultiplied',
      controls: [],
      inputs: [],
      ...fields,
    }
    definitions.push(shader)
    for (const issue of use(handle, shader)) {
      issues.push({ pointer: `/shaders/${at}/source`, message: `${shader.name} ${placed(issue)}` })
    }
  }
  // Runs after all the shaders are declared, when the handles are complete. Nodes without such an
  // effect are returned as they are, the others as copies, so the plan passed in stays unchanged.
  const nodes = plan.nodes.map((node, at) => {
    if (!node.effects?.some(({ type }) => type.startsWith(HANDLE))) return node
    const named = node.effects.map((effect, index) => {
      if (!effect.type.startsWith(HANDLE)) return effect
      const type = typeByHandle.get(effect.type.slice(HANDLE.length))
      if (type) return { ...effect, type }
      const pointer = `/nodes/${at}/effects/${index}/type`
      issues.push({ pointer, message: `${effect.type} names no shader() of this script.` })
      return effect
    })
    return { ...node, effects: named }
  })
  return { plan: { ...plan, nodes }, definitions, effects, issues }
}

/** Nodes that shaders read become the ids of their layers. */
export function bindShaderInputs(
  scene: ScriptScene,
  effects: ReadonlyMap<string, GpuEffectDefinition>,
): void {
  // Changes the scene in place, though each item is replaced by a copy. Run it once for a scene:
  // afterwards the inputs hold layer ids, which are no longer keys of `itemIds`.
  for (const layer of scene.layers) {
    const entries = layer.item.effects?.map((entry) => {
      const definition = effects.get(entry.effect.gpuEffectType)
      // Effects that don't come from this script have no definition in the map, so they count as
      // having no inputs and pass unchanged.
      const inputs = definition?.layerInputs ?? (definition?.layerInput ? [definition.layerInput] : [])
      const params = { ...entry.effect.params }
      for (const input of inputs)
        if (params[input]) params[input] = scene.itemIds[String(params[input])] ?? ''
      return inputs.length > 0 ? { ...entry, effect: { ...entry.effect, params } } : entry
    })
    if (entries) layer.item = { ...layer.item, effects: entries }
  }
  // A composition inside has its own `itemIds`, so its nodes are looked up there and not in the
  // outer scene.
  for (const { scene: inner } of scene.compositions) bindShaderInputs(inner, effects)
}

/** Throws when one of the scene's new shaders cannot draw here. */
export async function requireDrawableShaders({ shaders = [] }: ScriptScene, canvas: Canvas): Promise<void> {
  if (shaders.length === 0) return
  // There is one report for each shader, in the same order, so `at` is also the shader's place in
  // the scene's list.
  const errors = (await checkScriptShaders(shaders, canvas)).flatMap((report, at) => {
    if (report.state === 'ready') return []
    const lines = report.issues
      .filter(({ severity, line }) => severity === 'error' && line !== undefined)
      .slice(0, MAX_TOLD_ISSUES)
    const message = [report.message ?? `${report.name} cannot draw.`, ...lines.map(placed)].join(' ')
    return [{ code: report.code ?? 'shader_compile_error', pointer: `/shaders/${at}/source`, message }]
  })
  // The first message heads the refusal; the full list goes along in `errors`.
  if (errors[0]) refuseInvalid(errors[0].message, { errors })
}

async function checkScriptShaders(
  shaders: readonly CustomShaderDefinition[],
  { width, height }: Canvas,
): Promise<ShaderReport[]> {
  const device = await requestCachedDevice()
  const reports: ShaderReport[] = []
  for (const shader of shaders) {
    const compiled = compileShaderEffect(shader)
    const { issues } = compiled.custom
    const fault = issues.find(({ severity }) => severity === 'error')
    // Without a device nothing can be admitted, but a shader's own error is still told before
    // `gpu_required`.
    if (device && !fault) {
      reports.push(await ShaderAdmission.forDevice(device).admit(compiled, width, height, 'export'))
      continue
    }
    reports.push({
      shaderId: shader.id,
      name: shader.name,
      hash: compiled.custom.hash,
      state: 'error',
      code: fault?.code ?? 'gpu_required',
      message: fault?.message ?? `${shader.name} needs a GPU to compile, and none is available.`,
      issues,
      warnings: [],
      probe: [],
    })
  }
  return reports
}

function placed({ line, column, message }: ShaderIssue): string {
  return line === undefined ? message : `line ${line}:${column ?? 1}: ${message}`
}
