/*
 * Turns shader definitions into compiled effects and transitions, offers them to the rest of the
 * page or worker, and draws the transitions. A sync compiles the definitions, registers effects
 * and generators, puts transitions in the shared `shaderTransitions` map and then tells the
 * listeners. Compiling is text work: it wraps the source, lays out the uniforms, and collects
 * faults and a hash beside the code. A frame of a transition comes back through the closure stored
 * in the map, asks its device's admission for a program, and is then drawn in tiles.
 */
import { secondsToFrames } from '@/base/seconds-to-frames'
import { registerCustomGpuEffects } from '@/document/core/effect-registry'
import type { CustomShaderDefinition, EffectParamSpec, EffectValues } from '@/document/records'
import { controlToEffectParams, effectTypeOfShader, labelFromName } from '@/document/values/custom-shader'
import { numberOr } from '@/document/values/stored-fields'
import { createUniformBuffer } from '../full-screen'
import type { CompiledShader, ShaderIssue } from '../records'
import {
  type ShaderTransitionFrame,
  shaderTransitionKey,
  shaderTransitions,
} from '../transitions/shader-transitions'
import { drawShaderTiles, requireDrawableShader } from './draw-program'
import { wrapShader } from './generated-code'
import { sha256Hex } from './sha256'
import { ShaderAdmission } from './shader-admission'
import { passPlan, shaderBindings } from './shader-bindings'
import { checkPassList, checkShaderFunction, checkShaderModule } from './shader-guard'
import { shaderBindGroup } from './shader-program'
import { FAINTEST_IMPORTED_ALPHA, packShaderUniforms, uniformBlockSize } from './uniform-block'

const CATEGORIES = { effect: 'stylize', generator: 'generate', transition: 'transition' } as const

/**
 * What the last sync compiled, by shader id. It is replaced whole, and its keys tell the next sync
 * which transitions to take back.
 */
let offered = new Map<string, CompiledShader>()
/** An import checks a shader, tries it and adds it. */
const compiled = new WeakMap<CustomShaderDefinition, CompiledShader>()
const listeners = new Set<() => void>()

/**
 * Makes the project's shaders the custom effects and transitions of this page or worker, in place of the last set. Call it
 * whenever their list changes.
 */
export function syncCustomShaders(shaders: readonly CustomShaderDefinition[]): void {
  // This must run before `offered` is replaced, or the old ids are lost and their transitions stay
  // in the map. A transition that was offered directly, with an id that no sync knew, is not
  // removed here.
  for (const id of offered.keys()) shaderTransitions.delete(shaderTransitionKey(id))
  // A definition object seen before gives back the same compiled shader. If two definitions share
  // an id, the later one stays.
  offered = new Map(shaders.map((shader) => [shader.id, compileShaderEffect(shader)]))
  const definitions = [...offered.values()]
  registerCustomGpuEffects(definitions.filter(({ custom }) => custom.kind !== 'transition'))
  for (const definition of definitions) {
    if (definition.custom.kind === 'transition') offerTransition(definition)
  }
  // Listeners come last, so that what they look up is already the new set.
  for (const listener of listeners) listener()
}

/** Lets a transition be shown that the project doesn't have. */
export function offerTransition(definition: CompiledShader): void {
  shaderTransitions.set(shaderTransitionKey(definition.custom.shaderId), {
    definition,
    draw: (frame) => drawShaderTransition(definition, frame),
  })
}

export function getCustomShader(shaderId: string): CompiledShader | undefined {
  return offered.get(shaderId)
}

export function subscribeCustomShaders(listener: () => void): () => void {
  listeners.add(listener)
  // The set holds a function once however often it subscribes, so the first unsubscribe ends it
  // for every subscriber that passed the same function.
  return () => listeners.delete(listener)
}

/** Why a transition can't be drawn by this shader, by its id; null when it can. */
export function shaderTransitionIssue(
  shaderId?: string,
): { code: 'shader_not_found' | 'kind_mismatch'; message: string } | null {
  if (!shaderId) return { code: 'shader_not_found', message: 'The shader transition names no shader.' }
  // This looks at the synced set, not at `shaderTransitions`: a shader that was offered for a
  // trial alone counts as not found.
  const custom = getCustomShader(shaderId)?.custom
  if (!custom) {
    const message = `The shader transition's shader ${shaderId} is not in this project.`
    return { code: 'shader_not_found', message }
  }
  const { name, kind } = custom
  if (kind === 'transition') return null
  const message = `${name} is a ${kind} shader; a transition needs a transition shader.`
  return { code: 'kind_mismatch', message }
}

/** Checks and wraps the code without a GPU; its faults are in `custom.issues`. */
export function compileShaderEffect(shader: CustomShaderDefinition): CompiledShader {
  // The cache goes by object identity. An edited shader must be a new object, as one changed in
  // place would keep its old code and issues.
  const known = compiled.get(shader)
  if (known) return known
  const definition = compileAnew(shader)
  compiled.set(shader, definition)
  return definition
}

function compileAnew(shader: CustomShaderDefinition): CompiledShader {
  const { id, name, kind, controls, inputs, passes, space, form, origin } = shader
  const plan = passes && passPlan(passes, inputs.length)
  const wrapped = wrapShader(shader, plan)
  const uniformSize = uniformBlockSize(wrapped.layout)
  // Eight hex digits make a whole number of 32 bits, which fits the `u32` seed of the uniform
  // block. The same id gives the same seed on every machine: a hash that starts with 000000ff
  // gives 255.
  const seed = Number.parseInt(sha256Hex(id).slice(0, 8), 16)
  // Each input becomes a layer parameter too. These are merged after the controls, so an input
  // that shares a parameter's name takes its place.
  const layers = inputs.map((input): [string, EffectParamSpec] => [
    input.name,
    { type: 'layer', label: input.label || labelFromName(input.name), default: '' },
  ])
  return {
    id: effectTypeOfShader(id),
    name,
    category: CATEGORIES[kind],
    params: Object.assign({}, ...controls.map(controlToEffectParams), Object.fromEntries(layers)),
    entryPoint: 'fx_main',
    shader: wrapped.code,
    uniformSize,
    // Values whose names start with `fx`, and `lengthScale`, describe the frame and travel among
    // the effect's own parameters. Without `fxLayerTime` the layer's time is the time given here.
    packUniforms(values, width, height, time = 0) {
      const fps = numberOr(values.fxFps, 30)
      const frame = {
        width,
        height,
        time,
        fps,
        seed,
        scale: numberOr(values.lengthScale, 1),
        layerTime: numberOr(values.fxLayerTime, time),
        frame: secondsToFrames(time, fps),
        progress: numberOr(values.fxProgress, 0),
      }
      const colorSpace = values.fxColorSpace === 'display-p3' ? 'display-p3' : 'srgb'
      // A module reads its pictures itself, as they are.
      const seen = form === 'module' ? 'display' : space
      const faintest = origin?.dialect ? FAINTEST_IMPORTED_ALPHA : 0
      return packShaderUniforms(wrapped.layout, values, frame, { space: seen, colorSpace, faintest })
    },
    layerInputs: inputs.map((input) => input.name),
    custom: {
      shaderId: id,
      name,
      kind,
      inputs,
      wrapped,
      ...(plan && { plan }),
      hash: shaderHash(shader, wrapped.code),
      issues: shaderIssues(shader, uniformSize),
    },
  }
}

function shaderIssues(shader: CustomShaderDefinition, uniformSize: number): ShaderIssue[] {
  const { source, form, kind, passes, inputs } = shader
  // A module is judged by a guard of its own, which is also told the size of the uniform block; it
  // has no pass list to check.
  if (form === 'module') return checkShaderModule(source, { kind, inputCount: inputs.length, uniformSize })
  const listed = passes ? checkPassList(kind, passes) : []
  return [
    ...listed.map(({ code, message }): ShaderIssue => ({ severity: 'error', code, message })),
    ...checkShaderFunction(source, { kind, passes }),
  ]
}

/** The same for shaders that draw and cost the same, whatever they and their controls are called. */
function shaderHash({ controls, inputs, passes }: CustomShaderDefinition, code: string): string {
  // JSON leaves out keys that are undefined, so a new label or description keeps the hash. The
  // name of a control stays in, as the code reads the control by it.
  const facts = [...controls, ...inputs].map((fact) => ({
    ...fact,
    label: undefined,
    description: undefined,
  }))
  // The wrapped code is hashed rather than the source, so a changed loop budget or alpha mode
  // gives another hash.
  return sha256Hex(JSON.stringify([code, facts, passes]))
}

/** Mixes both sides by a project's shader. False when it can't draw now; in an export that throws. */
function drawShaderTransition(shader: CompiledShader, frame: ShaderTransitionFrame): boolean {
  const { device, from, to, output, width, height, progress, colorSpace, mode } = frame
  const engine = ShaderAdmission.forDevice(device)
  // A preview gets null for a shader that may not draw now, while an export throws inside this
  // call.
  const program = requireDrawableShader(engine, shader, width, height, mode)
  if (!program || program.graph) return false

  // The frame's progress and colour space are written after the stored values, so a stored value
  // of the same name can't replace them.
  const values: EffectValues = {
    ...plainValues(frame.values),
    fxProgress: progress,
    fxColorSpace: colorSpace,
  }
  const time = typeof values.fxTime === 'number' ? values.fxTime : 0
  const packed = shader.packUniforms(values, width, height, time)
  const uniforms = createUniformBuffer(device, `${shader.id}-uniforms`, packed.byteLength)
  // The write is queued ahead of the tiles' submissions, so each tile reads these values.
  device.queue.writeBuffer(uniforms, 0, packed)
  const { pipeline, layout, discards } = program
  const bindGroup = shaderBindGroup(device, layout, shaderBindings('transition', 0, discards !== undefined), {
    sampler: device.createSampler({ magFilter: 'linear', minFilter: 'linear' }),
    pictures: [from, to],
    uniforms,
    inputs: [],
    inputSamplers: [],
    discards,
  })
  // `use` is the shader's effect type and not the cut, so cuts with the same shader share one key
  // for their timing.
  const draw = { device, engine, program, shader, use: shader.id, values, width, height }
  const didDraw = drawShaderTiles(draw, pipeline, bindGroup, output)
  // The tiles are submitted by now, and WebGPU lets submitted work finish with a destroyed buffer.
  // Destroying it before the submissions would make them invalid.
  uniforms.destroy()
  return didDraw
}

/**
 * Drops lists, objects, null and undefined, and keeps what an effect's values may hold.
 */
function plainValues(values: ShaderTransitionFrame['values']): EffectValues {
  const isPlain = (value: unknown) => ['number', 'boolean', 'string'].includes(typeof value)
  return Object.fromEntries(Object.entries(values).filter(([, value]) => isPlain(value))) as EffectValues
}
