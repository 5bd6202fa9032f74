import { gpuEffectRegistry } from '@/document/core/effect-registry'
import { shaderTransitions } from '../transitions/shader-transitions'

/** Why an export stopped instead of leaving something out; the message is for the person. */
export class CustomShaderError extends Error {
  override name = 'CustomShaderError'
  readonly shaderId?: string
  readonly hash?: string

  constructor(
    readonly code: string,
    message: string,
    shader?: { shaderId: string; hash?: string },
  ) {
    super(message)
    this.shaderId = shader?.shaderId
    this.hash = shader?.hash
  }
}

/** Names the project's shader among those that were drawing when the device went. */
export function deviceLostError(
  reason: GPUDeviceLostReason,
  drawingHashes: readonly string[],
): CustomShaderError {
  const transitions = [...shaderTransitions.values()].map(({ definition }) => definition)
  const shader = [...gpuEffectRegistry.values(), ...transitions].find(
    ({ custom }) => custom && drawingHashes.includes(custom.hash),
  )?.custom
  if (!shader || reason === 'destroyed') {
    return new CustomShaderError(
      'device_lost',
      'The graphics device was lost during the export; nothing was written.',
    )
  }
  const { name } = shader
  return new CustomShaderError(
    'device_lost',
    `The graphics device was lost while ${name} was drawing; the export stopped and ${name} is quarantined on this GPU.`,
    shader,
  )
}
