/*
 * Moves a number or a point one step along a damped spring. The exported function solves the axes
 * separately through `mapAxes`, gathering the speeds on the side, and `springStep` solves one axis
 * in closed form. As it is no stepwise approximation, a long step is as exact as several short
 * ones. The returned velocity has to be passed in again with the next step.
 */
import type { DrivenValue } from '../records'
import { axisAmount, mapAxes } from './axes'

/** Below it a spring has no pull of its own and its layer sticks to the target. */
const NO_STIFFNESS = 1e-9

export interface SpringConstants {
  stiffness: number
  damping: number
  mass: number
}

/** The exact step of a damped spring towards the target, over-damped ones as critical. */
export function springFollowStep(
  value: DrivenValue,
  velocity: DrivenValue,
  target: DrivenValue,
  seconds: number,
  constants: SpringConstants,
): [value: DrivenValue, velocity: DrivenValue] {
  const nextVelocity = { x: 0, y: 0 }
  const next = mapAxes(value, (component, axis) => {
    const [place, speed] = springStep(
      component,
      axisAmount(velocity, axis),
      axisAmount(target, axis),
      seconds,
      constants,
    )
    nextVelocity[axis] = speed
    return place
  })
  // The speed of a plain number is read from `x`, so `mapAxes` has to visit it under that axis.
  return [next, typeof value === 'number' ? nextVelocity.x : nextVelocity]
}

function springStep(
  value: number,
  velocity: number,
  target: number,
  seconds: number,
  { stiffness, damping, mass }: SpringConstants,
): [value: number, velocity: number] {
  // A mass of zero or less counts as 0.001, which keeps the division finite.
  const weight = Math.max(0.001, mass)
  const omega = Math.sqrt(Math.max(0, stiffness) / weight)
  if (omega <= NO_STIFFNESS) return [target, 0]
  // With stiffness 100, mass 1 and damping 10, omega is 10 and the ratio 10 / 20 = 0.5, so the
  // spring swings.
  const ratio = damping / (2 * Math.sqrt(stiffness * weight))
  const away = value - target
  if (ratio < 1) {
    const swing = omega * Math.sqrt(1 - ratio * ratio)
    const fade = Math.exp(-ratio * omega * seconds)
    const push = (velocity + ratio * omega * away) / swing
    const sine = Math.sin(swing * seconds)
    const cosine = Math.cos(swing * seconds)
    return [
      target + fade * (away * cosine + push * sine),
      fade * (velocity * cosine - (omega * ratio * push + swing * away) * sine),
    ]
  }
  // From a ratio of 1 on, damping no longer enters the result.
  const fade = Math.exp(-omega * seconds)
  const push = velocity + omega * away
  const place = away + push * seconds
  return [target + place * fade, (push - omega * place) * fade]
}
