import type { Size } from '@/base/geometry'
import { getGpuEffect } from '@/document/core/effect-registry'
import type { TimelineItem, Transition } from '@/document/records'
import { shaderIdOfEffectType } from '@/document/values/custom-shader'
import { shaderTransitionKey, shaderTransitions } from '../transitions/shader-transitions'
import { CustomShaderError } from './custom-shader-error'

interface MissingShader {
  shaderId: string
  name: string
  hash?: string
}

/** Before the first frame: an export throws for the first custom shader that its film would lack. */
export async function ensureCustomEffectsReady(
  device: GPUDevice | null,
  items: readonly TimelineItem[],
  _size: Size,
  mode: 'preview' | 'export',
  transitions: readonly Transition[],
): Promise<void> {
  if (mode === 'preview') return
  const missing = missingEffect(items) ?? missingTransition(transitions)
  if (!missing) return
  const { name } = missing
  if (!device) {
    throw new CustomShaderError(
      'gpu_required',
      `${name} needs a GPU to render, and none is available.`,
      missing,
    )
  }
  throw new CustomShaderError(
    'shader_not_ready',
    `${name} was not compiled before the export started.`,
    missing,
  )
}

/** The effect chain draws built-in effects alone. */
function missingEffect(items: readonly TimelineItem[]): MissingShader | undefined {
  for (const { enabled, effect } of items.flatMap((item) => item.effects ?? [])) {
    const shaderId = shaderIdOfEffectType(effect.gpuEffectType)
    if (enabled === false || shaderId === undefined) continue
    return getGpuEffect(effect.gpuEffectType)?.custom ?? unnamedShader(shaderId)
  }
  return undefined
}

function missingTransition(transitions: readonly Transition[]): MissingShader | undefined {
  for (const { presentation, shaderId = '' } of transitions) {
    if (presentation === 'shader' && !shaderTransitions.has(shaderTransitionKey(shaderId))) {
      return unnamedShader(shaderId)
    }
  }
  return undefined
}

function unnamedShader(shaderId: string): MissingShader {
  return { shaderId, name: `The shader "${shaderId}"` }
}
