/*
 * Turns the easing of a segment around for playing it backwards, by its id and by whatever curve
 * data its config carries. Ids and kinds without a mirrored counterpart stay as they are.
 */
import { easingDefinition, isEasingId } from '@quobrix/agent-core/catalogue/easings'
import type { EasingConfig, Keyframe } from '@/document/records'

type Eased = Pick<Keyframe, 'easing' | 'easingConfig'>

const REVERSED_JUMP = { start: 'end', end: 'start', none: 'none', both: 'both' } as const

/** The easing that plays a segment backwards, as near as its kind can tell. */
export function reversedEasing({ easing, easingConfig }: Eased): Eased {
  // A held value shows from behind its key on, so backwards the next one shows at once.
  if (easing === 'hold') {
    return { easing: 'steps', easingConfig: { type: 'steps', steps: { count: 1, jump: 'start' } } }
  }
  const type = turnedId(easingConfig?.type ?? easing)
  if (!easingConfig) return { easing: type }
  const { bezier, steps, points } = easingConfig
  // The curve is turned by half about its middle, so each point becomes 1 minus itself and the two
  // bezier handles swap: 0.42, 0, 1, 1 becomes 0, 0, 0.58, 1. Points are also reversed to keep x
  // rising.
  const config: EasingConfig = {
    ...easingConfig,
    type,
    ...(bezier && { bezier: { x1: 1 - bezier.x2, y1: 1 - bezier.y2, x2: 1 - bezier.x1, y2: 1 - bezier.y1 } }),
    ...(steps && { steps: { ...steps, jump: REVERSED_JUMP[steps.jump] } }),
    ...(points && {
      points: points.toReversed().map((point) => ({
        x: 1 - point.x,
        y: 1 - point.y,
        ...(point.out && { in: { x: -point.out.x, y: -point.out.y } }),
        ...(point.in && { out: { x: -point.in.x, y: -point.in.y } }),
      })),
    }),
  }
  return { easing: type, easingConfig: config }
}

function turnedId(id: EasingConfig['type']): EasingConfig['type'] {
  const { direction } = easingDefinition(id) ?? {}
  const turned =
    direction === 'in'
      ? id.replace('ease-in', 'ease-out')
      : direction === 'out'
        ? id.replace('ease-out', 'ease-in')
        : id
  // The swapped name is used only if the catalogue knows it.
  return isEasingId(turned) ? turned : id
}
