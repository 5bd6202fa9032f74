/*
 * Works out new lists of gradient stops without altering the list given. Adding, removing and
 * changing also return an index, by which the caller can keep a stop chosen. The lists are taken
 * to be sorted by position, and the results stay so.
 */
import { formatHexColor, parseHexColor, type RgbaUnit } from '@/base/color'
import { mapTuple } from '@/base/map-tuple'
import type { GradientStop } from '@/document/records'

/** Told without a list, so that every selected layer's own gradient can follow. */
export type GradientChange = (stops: readonly GradientStop[]) => { stops: GradientStop[]; index: number }

const MOST_STOPS = 32
const FEWEST_STOPS = 2

export function addGradientStop(
  stops: readonly GradientStop[],
  position: number,
): ReturnType<GradientChange> {
  // A full list comes back as a copy with its last stop chosen.
  if (stops.length >= MOST_STOPS) return { stops: [...stops], index: stops.length - 1 }
  const next = [...stops, gradientStopAt(stops, position)].sort((a, b) => a.position - b.position)
  // The new stop was appended and the sort is stable, so among equal positions it is the last.
  return { stops: next, index: next.findLastIndex((stop) => stop.position === position) }
}

export function removeGradientStop(
  stops: readonly GradientStop[],
  index: number,
): ReturnType<GradientChange> {
  // The index may now lie one past the end; the editor limits it to the last stop.
  return { stops: stops.length > FEWEST_STOPS ? stops.toSpliced(index, 1) : [...stops], index }
}

/** A new stop that leaves the gradient as it looks. */
export function gradientStopAt(stops: readonly GradientStop[], position: number): GradientStop {
  // Past the last stop this is -1, which `at` turns into the last stop. Before the first, both
  // ends are the first stop. Either way the share is 0 and that colour is copied.
  const next = stops.findIndex((stop) => stop.position > position)
  const after = stops.at(next)!
  const before = next === -1 ? after : stops[Math.max(0, next - 1)]!
  const span = after.position - before.position
  const share = next > 0 && span > 0 ? (position - before.position) / span : 0
  const [from, to] = [colorOf(before), colorOf(after)]
  const [red, green, blue, alpha] = mapTuple(from, (value, at) => value + (to[at]! - value) * share)
  return {
    position,
    color: formatHexColor([red, green, blue]),
    ...(alpha < 1 && { opacity: alpha }),
  }
}

/** Clamped, the stop stays between its neighbours; else the stops are sorted, and `index` tells where it went. */
export function changeGradientStop(
  stops: readonly GradientStop[],
  index: number,
  patch: Partial<GradientStop>,
  isClamped = false,
): { stops: GradientStop[]; index: number } {
  const before = stops[index]
  if (!before) return { stops: [...stops], index }
  const { opacity = 1, ...stop } = { ...before, ...patch }
  const low = isClamped ? (stops[index - 1]?.position ?? 0) : 0
  const high = isClamped ? (stops[index + 1]?.position ?? 100) : 100
  const position = Math.round(Math.max(low, Math.min(high, stop.position)) * 100) / 100
  const changed: GradientStop = { ...stop, position, ...(opacity < 1 && { opacity }) }
  if (isClamped) return { stops: stops.with(index, changed), index }
  const others = stops.filter((_, at) => at !== index)
  // Equal positions count as passed only when moving right, so a stop lands on the side it has
  // moved towards.
  const isPassed = (other: GradientStop) =>
    position > before.position ? other.position <= position : other.position < position
  // An unmoved stop keeps its index, even among others at the same position.
  const place = position === before.position ? index : others.findIndex((other) => !isPassed(other))
  const at = place === -1 ? others.length : place
  return { stops: others.toSpliced(at, 0, changed), index: at }
}

function colorOf({ color, opacity = 1 }: GradientStop): RgbaUnit {
  // An unreadable colour counts as opaque black. Alpha in the colour and the stop's opacity
  // multiply.
  const [red, green, blue, alpha] = parseHexColor(color) ?? ([0, 0, 0, 1] satisfies RgbaUnit)
  return [red, green, blue, alpha * opacity]
}
