/*
 * Carries a person's edits of a placed graphic from one version of its scene to the next. Control
 * values, part overrides and beat times are each rebased by a step of their own, and all three
 * write into one shared report. An edit that still has a place there counts as kept, one without
 * is dropped with a reason, and a part that moved or got new copy is also noted as a conflict.
 * Values set by the agent win over the person's.
 */
import {
  fittingGraphicValues,
  type GraphicControl,
  type GraphicValues,
  resolveGraphicValues,
} from '@quobrix/agent-core/graphics/controls'
import type { GraphicPartOverrides, GraphicRetime } from '@quobrix/agent-core/graphics/parts'
import type { GraphicScene } from '@quobrix/agent-core/graphics/records'
import { type GraphicPart, readGraphicParts } from './scene-parts'

/** What a person changed on a placed graphic. */
export interface GraphicOverrides {
  parts?: GraphicPartOverrides
  editedControls?: string[]
  retime?: GraphicRetime
}

/** Targets read `part:title`, `beat:intro` or `control:color`. */
export interface OverrideReport {
  kept: string[]
  dropped: { target: string; reason: string }[]
  conflicts: { target: string; note: string }[]
}

type Beat = Pick<NonNullable<GraphicScene['storyboard']>[number], 'id' | 'frame'>

/** Carries the person's changes over to another version of the scene, and tells what could not come along. */
export function rebaseGraphicOverrides({
  previous,
  next,
  values,
  overrides,
  agentValues = {},
}: {
  previous: GraphicScene
  next: GraphicScene
  values: GraphicValues
  overrides: GraphicOverrides
  agentValues?: GraphicValues
}): { values: GraphicValues; overrides: GraphicOverrides; report: OverrideReport } {
  const report: OverrideReport = { kept: [], dropped: [], conflicts: [] }
  const fitting = fittingGraphicValues(next.controls, values)
  // The filter fills the report as it goes, so an id leaves the list exactly when a reason for its
  // loss is reported.
  const editedControls = (overrides.editedControls ?? []).filter((id) => {
    const reason = controlLoss(id, next.controls, agentValues, fitting)
    if (reason) report.dropped.push({ target: `control:${id}`, reason })
    else report.kept.push(`control:${id}`)
    return !reason
  })
  const parts = rebasePartOverrides(
    overrides.parts ?? {},
    readGraphicParts(previous.html),
    readGraphicParts(next.html),
    report,
  )
  const retime = rebaseRetime(overrides.retime ?? [], next.storyboard ?? [], next.durationFrames, report)
  return {
    values: resolveGraphicValues(next.controls, { ...fitting, ...agentValues }),
    overrides: {
      ...(Object.keys(parts).length > 0 && { parts }),
      ...(editedControls.length > 0 && { editedControls }),
      ...(retime.length > 0 && { retime }),
    },
    report,
  }
}

/** A part whose id is gone is looked for by its words. */
function rebasePartOverrides(
  parts: Readonly<GraphicPartOverrides>,
  previousParts: readonly GraphicPart[],
  nextParts: readonly GraphicPart[],
  report: OverrideReport,
): GraphicPartOverrides {
  const nextById = new Map(nextParts.map((part) => [part.id, part]))
  // Parts that an override still reaches by id are reserved up front. Say `a` is gone and `b`,
  // edited too, now has the old words of `a`: the override of `a` must not land on `b` and
  // overwrite or be overwritten.
  const claimed = new Set(Object.keys(parts).filter((id) => nextById.has(id)))
  const rebased: GraphicPartOverrides = {}
  for (const [id, override] of Object.entries(parts)) {
    // Undefined when the previous scene lacks the id as well; the search by words is then off.
    const words = previousParts.find((part) => part.id === id)?.text
    const found =
      nextById.get(id) ??
      nextParts.find((part) => words !== undefined && part.text === words && !claimed.has(part.id))
    if (!found) {
      report.dropped.push({ target: `part:${id}`, reason: 'the part is no longer in the scene' })
      continue
    }
    if (found.id !== id) {
      // Two lost parts with the same words go to two different parts, as the second search skips
      // the one taken here.
      claimed.add(found.id)
      report.conflicts.push({ target: `part:${id}`, note: `now on part ${found.id}` })
    }
    const target = `part:${found.id}`
    // Compares the old scene's words with the new scene's, not with the person's. An override that
    // sets no text raises no conflict.
    if (override.text !== undefined && words !== found.text) {
      report.conflicts.push({ target, note: 'kept the person’s words over the scene’s new copy' })
    }
    rebased[found.id] = override
    report.kept.push(target)
  }
  return rebased
}

/** Beats keep the place that a person gave them as long as all stay in their order. */
function rebaseRetime(
  retime: GraphicRetime,
  nextBeats: readonly Beat[],
  nextDurationFrames: number,
  report: OverrideReport,
): GraphicRetime {
  const rebased: GraphicRetime = []
  for (const { id, to } of retime) {
    const from = nextBeats.find((beat) => beat.id === id)?.frame
    const last = rebased.at(-1)
    // Measured against the last beat that was kept, not the last one seen. After a beat kept from
    // 30 to 40, one from 60 to 35 is dropped since 35 is not past 40, and the one after it is
    // again held against 30 and 40. Equal frames fail too.
    const isInOrder = from !== undefined && (!last || (from > last.from && to > last.to))
    if (isInOrder && to < nextDurationFrames) {
      // The start comes from the new storyboard, while the place that the person chose stays as it
      // was.
      rebased.push({ id, from, to })
      report.kept.push(`beat:${id}`)
      continue
    }
    const reason = from === undefined ? 'the beat is no longer declared' : 'the beats changed order'
    report.dropped.push({ target: `beat:${id}`, reason })
  }
  return rebased
}

function controlLoss(
  id: string,
  controls: readonly GraphicControl[],
  agentValues: GraphicValues,
  fitting: GraphicValues,
): string | null {
  if (!controls.some((control) => control.id === id)) return 'the control is no longer declared'
  // Asked before the fit, so a value of the agent replaces even one that would still fit, in line
  // with the merge that spreads `agentValues` last.
  if (Object.hasOwn(agentValues, id)) return 'replaced by the value you set'
  return Object.hasOwn(fitting, id) ? null : 'the value no longer fits it'
}
