/*
 * Draws the marks around a clip while an edit of it runs: a box for the reach of the edit, lines
 * at its limits and at the moving edges, and the speed of a stretch. The running edit is first
 * turned into a visual in timeline pixels by the function for its mode. The component then shifts
 * those positions so that they count from the left edge of the clip as drawn.
 */
import { useStore } from '@/base/use-store'
import { itemEnd } from '@/document/core/item-rules'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { formatDecimals } from '@/ui/kit/number-text'
import { frameToPixels } from '../viewport/scale'
import type { RunningEdit } from './edit-session'
import { slideVisual, slipVisual, stretchVisual, type ToolOperationVisual, trimVisual } from './edit-visuals'

/**
 * Keys for the marks by their index; a visual has at most two limits and two moving edges.
 */
const EDGES = ['first', 'second'] as const

interface EditOverlayProps {
  edit: RunningEdit
  /** As it is stored, and as it is drawn now. */
  item: TimelineItem
  shown: TimelineItem
}

/** How far the running edit can go, and the edges that it moves. */
export function EditOverlay({ edit, item, shown }: EditOverlayProps) {
  const fps = useStore(useTimelineStore, (state) => state.fps)
  const visual = visualOf(edit, item, shown, fps)
  // The spans are placed relative to the drawn clip: with the clip at 200 px, a box that begins at
  // 80 px gets a left of -120.
  const left = frameToPixels(shown.from)
  const {
    boxLeftPx,
    boxWidthPx,
    limitEdgePositionsPx,
    edgePositionsPx,
    edgeConstraintStates,
    constrained,
    mode,
  } = visual
  // The box is tested against null because 0 is a valid position. A false flag becomes undefined,
  // so that React leaves the attribute out and a selector on its mere presence works.
  return (
    <>
      {boxLeftPx !== null && boxWidthPx !== null && (
        <span
          className="quobrix-edit-bounds"
          data-testid="tool-operation-bounds-box"
          data-mode={mode}
          data-constrained={constrained || undefined}
          style={{ left: boxLeftPx - left, width: boxWidthPx }}
        />
      )}
      {limitEdgePositionsPx.map((limit, at) => (
        <span key={EDGES[at]} className="quobrix-edit-limit" style={{ left: limit - left }} />
      ))}
      {edgePositionsPx.map((edge, at) => (
        <span
          key={EDGES[at]}
          className="quobrix-edit-edge"
          data-constrained={edgeConstraintStates[at] || undefined}
          style={{ left: edge - left }}
        />
      ))}
      {edit.speed !== undefined && (
        <span className="quobrix-stretch-speed">{`${formatDecimals(edit.speed, 2)}x`}</span>
      )}
    </>
  )
}

/**
 * The stored item gives the reach of the edit, the shown one only the places of the moving edges.
 */
function visualOf(
  edit: RunningEdit,
  item: TimelineItem,
  shown: TimelineItem,
  fps: number,
): ToolOperationVisual {
  const { mode, handle, limits, isConstrained: constrained, frames } = edit
  const clip = {
    item,
    frameToPixels,
    constrained,
    currentLeftPx: frameToPixels(shown.from),
    currentRightPx: frameToPixels(itemEnd(shown)),
  }
  // The direction of the edit tells which end is held: a negative amount means the start, zero or
  // more the end.
  const heldEdge = !constrained ? null : frames < 0 ? 'start' : 'end'
  // A slip gets no limits passed on; its box comes from the source window of the item.
  if (mode === 'slip') return slipVisual({ ...clip, fps, constraintEdge: heldEdge })
  // An edit without a handle is drawn as a slide, which also leaves the handle non-null for the
  // modes below.
  if (mode === 'slide' || !handle) return slideVisual({ ...clip, limits, constraintEdge: heldEdge })
  if (mode === 'stretch') return stretchVisual({ ...clip, fps, handle })
  return trimVisual({
    ...clip,
    limits,
    handle,
    isRollingEdit: mode === 'rolling',
    isRippleEdit: mode === 'ripple',
  })
}
