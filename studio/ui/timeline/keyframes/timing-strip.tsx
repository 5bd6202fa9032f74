/*
 * Draws a strip over the frames that the selected keys span and turns drags on it into key edits.
 * Its body passes the press to slideSelectedKeys, while its two ends plan a stretch on each move,
 * show it through KeyPreviewStore and commit the last preview on release. The document is thus
 * untouched until the drag ends, and a cancelled drag needs only the preview cleared.
 */
import { type PointerEvent, useLayoutEffect } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { useTranslate } from '@/ui/kit/use-translate'
import { attachDopesheetLayout, layoutDopesheetElements } from './dopesheet-layout'
import { KeyframeEditorStore, KeyPreviewStore, NO_PREVIEW } from './editor-store'
import { xToFrame } from './editor-view'
import { commitKeyFrames, slideSelectedKeys } from './key-drag'
import { planKeyStretch } from './key-moves'
import { blockedRangesOf, type KeySheet, withPartnerKeys } from './key-sheet'
import { selectedKeysOf } from './selected-keys'

/** From the first to the last selected key: its body slides them all, its ends make them quicker or slower. */
export function TimingStrip({ sheet }: { sheet: KeySheet }) {
  const translate = useTranslate()
  const lane = useElement<HTMLDivElement>()
  const keys = useStore(KeyframeEditorStore, () => selectedKeysOf(sheet))
  // Keys come in the order of their rows, not of their frames, so both ends are searched for. On
  // equal frames the first key found is the start and the last one found is the end: of 10, 30,
  // 10, 30 these are the first 10 and the second 30.
  let [first, last] = [keys[0], keys[0]]
  for (const key of keys) {
    if (first && key.frame < first.frame) first = key
    if (last && key.frame >= last.frame) last = key
  }
  useLayoutEffect(() => attachDopesheetLayout(lane.current), [])
  // Without a dependency list on purpose: the strip's frames may change with any render, and its
  // place must be set before the browser paints.
  useLayoutEffect(() => layoutDopesheetElements(lane.current))

  const stretch = (press: PointerEvent<HTMLElement>, side: 'in' | 'out') => {
    if (press.button !== 0 || !first || !last) return
    // The ends lie inside the strip, whose own handler would otherwise start a slide as well.
    press.stopPropagation()
    // Lane edge, selection and locks are taken at the press and hold for the whole drag.
    const { left } = lane.current.getBoundingClientRect()
    const { selectedIds, lockedProperties } = KeyframeEditorStore.getState()
    const movingIds = withPartnerKeys(sheet, selectedIds)
    startPointerDrag(press, {
      move({ clientX }) {
        // The end opposite the dragged one stays put: with keys from 10 to 30, dragging "in" holds
        // 30 and moves 10.
        const frames = planKeyStretch({
          selectedIds: movingIds,
          fixedFrame: (side === 'in' ? last : first).frame,
          draggedFrame: (side === 'in' ? first : last).frame,
          toFrame: xToFrame(clientX - left),
          isLocked: (property) => lockedProperties.has(property),
          keysByProperty: sheet.keysByProperty,
          totalFrames: sheet.item.durationInFrames,
          blockedRanges: blockedRangesOf(sheet.item),
        })
        // A move that yields no plan leaves the preview before it standing.
        if (frames) KeyPreviewStore.setState({ frames })
      },
      end() {
        // Commits what was last shown instead of planning again from the release point.
        const { frames } = KeyPreviewStore.getState()
        if (frames) commitKeyFrames(sheet, frames, false)
      },
      cancel: () => KeyPreviewStore.setState(NO_PREVIEW),
    })
  }
  // Keys that share one frame have no length to stretch, so there is no strip; the lane itself
  // stays, as the layout effects need its element.
  return (
    <div className="quobrix-timing-lane" data-keyframe-lanes="" ref={lane}>
      {first && last && last.frame > first.frame && (
        <div
          className="quobrix-timing-strip"
          data-dopesheet-from-frame={first.frame}
          data-dopesheet-to-frame={last.frame}
          data-motion-connector-from-keyframe-id={first.id}
          data-motion-connector-to-keyframe-id={last.id}
          onPointerDown={(event) => {
            event.stopPropagation()
            slideSelectedKeys(event, first.id)
          }}
        >
          {(['in', 'out'] as const).map((side) => (
            <button
              key={side}
              type="button"
              tabIndex={-1}
              data-side={side}
              aria-label={translate(`timeline.keyframeEditor.stretch.${side}`)}
              data-tooltip={translate(`timeline.keyframeEditor.stretch.${side}`)}
              onPointerDown={(event) => stretch(event, side)}
            />
          ))}
        </div>
      )}
    </div>
  )
}
