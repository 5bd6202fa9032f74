import type { ShaderCost, ShaderEnvelope, ShaderProgram, ShaderTile, ShaderValues } from './records'
import { ShaderCostTracker } from './shader-cost'

const MAX_USES = 64
const MAX_ENVELOPES = 16
const MAX_TILES = 256

/** The cost of a program where it is used; the uses that drew last are kept. */
export function scheduleOf(program: ShaderProgram, use: string): ShaderCost {
  const { schedules, refusals } = program
  const schedule = schedules.get(use) ?? newSchedule(program)
  schedules.delete(use)
  const [oldest] = schedules.keys()
  if (oldest !== undefined && schedules.size >= MAX_USES) {
    schedules.delete(oldest)
    refusals.delete(oldest)
  }
  schedules.set(use, schedule)
  return schedule
}

export function newSchedule({ rate, probedPixels }: ShaderProgram): ShaderCost {
  return new ShaderCostTracker(rate, probedPixels)
}

/** Null when no tiling keeps the program within its time. */
export function tileFrame(
  program: ShaderProgram,
  schedule: ShaderCost,
  values: ShaderValues,
  width: number,
  height: number,
): ShaderTile[] | null {
  const { rate, probedPixels, graph, envelopes } = program
  const unmeasured: ShaderEnvelope = { worstRate: rate, cap: probedPixels, late: false }
  const submissionsPerTile = graph?.steps.length ?? 1
  return schedule.rects(
    width,
    height,
    envelopes.get(envelopeKey(program, values)) ?? unmeasured,
    Math.floor(MAX_TILES / submissionsPerTile),
  )
}

export function storeEnvelope(program: ShaderProgram, values: ShaderValues, envelope: ShaderEnvelope): void {
  const { envelopes } = program
  const [oldest] = envelopes.keys()
  if (oldest !== undefined && envelopes.size >= MAX_ENVELOPES) envelopes.delete(oldest)
  envelopes.set(envelopeKey(program, values), envelope)
}

/** Numeric controls are tried over their whole range, so that only the others tell envelopes apart. */
export function envelopeKey({ controls }: ShaderProgram, values: ShaderValues): string {
  const choices = controls.filter(({ type }) => type === 'select' || type === 'checkbox')
  return JSON.stringify(choices.map((control) => values[control.name] ?? control.default))
}
