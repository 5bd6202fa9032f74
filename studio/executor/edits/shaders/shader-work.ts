import type { ShaderOperation } from '@quobrix/agent-core/operations/shaders'
import { cutText } from '@quobrix/agent-core/plan/cut-text'
import { nearest } from '@quobrix/agent-core/wording/issues'
import { newId } from '@/base/ids'
import type { CustomShaderDefinition, EffectValues } from '@/document/records'
import type { LibraryShader } from '@/gpu/records'
import { findLibraryCopy, shaderFromLibraryEntry } from '@/gpu/shaders/shader-library'
import { refuseField } from '../refusals'

export type TransitionTarget =
  { transitionId: string } | { leftClipId: string; rightClipId: string; durationInFrames?: number }

/** What the commit does, in order. */
export type ShaderEdit =
  | { type: 'create'; definition: CustomShaderDefinition }
  | {
      type: 'update'
      definition: CustomShaderDefinition
      renamed: Record<'controls' | 'inputs', Record<string, string>>
    }
  | { type: 'apply'; shaderId: string; itemIds: string[]; params: EffectValues; at?: number }
  | {
      type: 'add_layer'
      shaderId: string
      params: EffectValues
      at: number
      durationFrames?: number
      name?: string
    }
  | { type: 'set_values'; itemId: string; effectId: string; params: EffectValues }
  | {
      type: 'set_transition'
      target: TransitionTarget
      shaderId: string
      params: EffectValues
      durationFrames?: number
    }
  | { type: 'duplicate'; shaderId: string; newId: string; name: string; forItemId?: string }
  | { type: 'remove'; shaderId: string; detach: boolean }

/** What one call knows and plans. */
export interface ShaderWork {
  library: readonly LibraryShader[]
  /** By id: those of the project, as the steps so far leave them. */
  shaders: Map<string, CustomShaderDefinition>
  /** Ids by the name that an operation gave its shader. */
  clientIds: Map<string, string>
  /** To be compiled and tried before anybody is asked. */
  compile: Set<string>
  steps: ShaderEdit[]
  /** The operation that made or changed a shader. */
  sourceOf: Map<string, number>
}

const LIBRARY = 'library:'
const CLIENT = 'client:'
const MAX_SHOWN = 60

/** A shader of the project, one made earlier in the call, or a copy of one that comes with the app. */
export function findWorkShader(
  work: ShaderWork,
  { shaderId: reference }: Extract<ShaderOperation, { shaderId: string }>,
  index: number,
): CustomShaderDefinition {
  if (reference.startsWith(LIBRARY)) return libraryCopy(work, reference, index)
  const id = reference.startsWith(CLIENT) ? work.clientIds.get(reference.slice(CLIENT.length)) : reference
  const shader = presentShader(work, id ?? '')
  if (shader) return shader
  const present = [...work.shaders.keys()].filter((key) => presentShader(work, key))
  const names = [...present, ...[...work.clientIds.keys()].map((name) => CLIENT + name)]
  const suggestion = nearest(reference, names)
  return refuseField({
    code: 'shader_not_found',
    pointer: '/shaderId',
    message: `No shader ${cutText(reference, MAX_SHOWN)} in this project.`,
    hint: 'List the project’s shaders with list_finishing_options category shaders, or create one first in this call.',
    ...(suggestion && { suggestion }),
  })
}

/** Unless a step before removes it. */
export function presentShader(
  { shaders, steps }: ShaderWork,
  id: string,
): CustomShaderDefinition | undefined {
  const isRemoved = steps.some((step) => step.type === 'remove' && step.shaderId === id)
  return isRemoved ? undefined : shaders.get(id)
}

/** Adds a shader that the commit will register. */
export function addWorkShader(work: ShaderWork, definition: CustomShaderDefinition, index: number): void {
  work.shaders.set(definition.id, definition)
  work.compile.add(definition.id)
  work.sourceOf.set(definition.id, index)
  work.steps.push({ type: 'create', definition })
}

export function shaderName({ shaders }: ShaderWork, shaderId: string): string {
  return shaders.get(shaderId)?.name ?? shaderId
}

function libraryCopy(work: ShaderWork, reference: string, index: number): CustomShaderDefinition {
  const entry = work.library.find(({ id }) => id === reference.slice(LIBRARY.length))
  if (!entry) {
    const suggestion = nearest(
      reference,
      work.library.map(({ id }) => LIBRARY + id),
    )
    refuseField({
      code: 'shader_not_found',
      pointer: '/shaderId',
      message: `No library shader ${cutText(reference, MAX_SHOWN)}.`,
      hint: 'List the library with list_finishing_options category shaders.',
      ...(suggestion && { suggestion }),
    })
  }
  const copies = [...work.shaders.values()].filter(({ id }) => presentShader(work, id))
  const present = findLibraryCopy(copies, entry)
  if (present) return present
  const copy = shaderFromLibraryEntry(entry, newId())
  addWorkShader(work, copy, index)
  return copy
}
