import { isMotionModifierType, MOTION_MODIFIER_CHANNELS } from '@/animation/values/motion-layers'
import type { MotionModifier } from '@/document/records'

/** Where something else than keys moves a property, in frames of the clip. */
export interface ProceduralBand {
  property: string
  kind: 'noise' | 'motion'
  fromFrame: number
  toFrame: number
}

export function proceduralBandsByProperty(
  modifiers: readonly MotionModifier[],
  durationInFrames: number,
  from = 0,
): Map<string, ProceduralBand> {
  const bands = new Map<string, ProceduralBand>()
  if (durationInFrames <= 0) return bands
  const fromFrame = Math.max(0, from)
  const toFrame = Math.max(0, fromFrame + durationInFrames - 1)
  for (const modifier of modifiers) {
    const isNoise = modifier.type === 'noise'
    for (const property of movedProperties(modifier)) {
      const known = bands.get(property)
      if (!known) bands.set(property, { property, kind: isNoise ? 'noise' : 'motion', fromFrame, toFrame })
      else if (isNoise) known.kind = 'noise'
    }
  }
  return bands
}

/** None of a modifier that is off or has no strength. */
export function movedProperties({ type, enabled, amplitude }: MotionModifier): readonly string[] {
  return enabled && amplitude > 0 && isMotionModifierType(type) ? MOTION_MODIFIER_CHANNELS[type] : []
}
