/*
 * Puts a box around each caption line on screen, as large as its measured words, and lets pointer
 * and arrow keys change its placement. Looks being tried out in the preview are laid over the
 * stored items before measuring, so the boxes follow a drag before anything is stored. A drag goes
 * through the preview and is stored at its end, while an arrow key stores at once. During a
 * try-out the edges of the safe area are drawn as well.
 */
import { useDeferredValue, useMemo, useSyncExternalStore } from 'react'
import { translate } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { type ItemPatch, patchItem } from '@/document/core/item-patch'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem } from '@/document/records'
import { platformSafeArea } from '@/document/values/caption-box'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { PreviewOverrideStore } from '@/render/preview/preview-override-store'
import { fontLoadGeneration, subscribeFontFamiliesLoaded } from '@/text/fonts/load-notices'
import { sharedTextMeasurer } from '@/text/layout/text-layout'
import { moveBox } from './box-drags'
import { beginCaptionDrag, placeAllCaptions, storeCaptionPlacement } from './caption-drags'
import { type CaptionTarget, captionGizmoTargets, captionPlacementFromDrag } from './caption-targets'
import { boxStyle } from './gizmo-box'
import { useGizmoDisplayTransforms } from './gizmo-transforms'
import type { GizmoStage } from './layer-drags'
import { type FrameHandle, LayerFrame } from './layer-frame'
import { pressLayer, takeNudge } from './layer-press'
import { type OverlayView, overlayViewScale } from './overlay-mapping'

/**
 * One entry for each caption item, in the same order; undefined where nothing is being tried out.
 */
type TriedLooks = readonly (ItemPatch | undefined)[]

interface CaptionHandlesProps {
  items: readonly CaptionItem[]
  /** Of the timeline. */
  frame: number
  view: OverlayView
  /**
   * Called at the press, as it measures where the overlay lies at that moment.
   */
  openStage(): GizmoStage
}

/** The lines of the captions on screen, to be moved, scaled and turned as they read. */
export function CaptionHandles(props: CaptionHandlesProps) {
  // Measuring their words for the first time would keep everything that appears with them waiting.
  const isDue = useDeferredValue(true, false)
  return isDue && <MeasuredHandles {...props} />
}

function MeasuredHandles({ items, frame, view, openStage }: CaptionHandlesProps) {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIdSet)
  const tried = useTriedLooks(items)
  // The guides depend on the preview overrides and not on the drag itself: any override of a shown
  // caption item brings them up, and they go when the last one is gone.
  return (
    <>
      {tried.some(Boolean) && <SafeAreaGuides view={view} />}
      {useCaptionTargets(items, tried, frame).map((target) => (
        <CaptionLine
          key={target.key}
          target={target}
          view={view}
          isSelected={selectedIds.has(target.item.id)}
          onDrag={(handle, press) => beginCaptionDrag(press, target, handle, openStage())}
        />
      ))}
    </>
  )
}

interface CaptionLineProps {
  target: CaptionTarget
  view: OverlayView
  isSelected: boolean
  onDrag(handle: FrameHandle | 'move', press: PointerEvent): void
}

/**
 * Draws the box of one line and, when its item is selected, the frame with the handles. Selection
 * belongs to the item, so if it shows several lines at once, each of them gets a frame.
 */
function CaptionLine({ target, view, isSelected, onDrag }: CaptionLineProps) {
  const { item, transform } = target
  // Captions on a locked track can still be pressed, but get no drag, no tab stop and no button to
  // place the others.
  const isLocked = isTrackLocked(item.trackId)
  return (
    <>
      <button
        type="button"
        className="quobrix-item-box quobrix-caption-box"
        style={boxStyle(transform, view)}
        data-gizmo="caption"
        data-item-id={item.id}
        data-selected={isSelected || undefined}
        tabIndex={isSelected && !isLocked ? 0 : -1}
        aria-label={item.label}
        onPointerDown={(event) => {
          if (event.button !== 0) return
          // Without this the browser would begin its own action for the press, such as moving the
          // focus or selecting text; the mouse down below is held back for the same reason.
          event.preventDefault()
          event.stopPropagation()
          const { nativeEvent } = event
          pressLayer(item.id, nativeEvent, isLocked ? undefined : () => onDrag('move', nativeEvent))
        }}
        onMouseDown={(event) => event.preventDefault()}
        onKeyDown={(event) => {
          const way = takeNudge(event)
          // Keys that are no nudge are left alone and go on to other handlers.
          if (!way) return
          const moved = moveBox(transform, way, false)
          // The same conversion as in a drag, from a moved box to percentages of the canvas. It is
          // stored directly, so each key press is an undo step of its own.
          storeCaptionPlacement(target, captionPlacementFromDrag(target, moved, view.projectSize))
        }}
      />
      {isSelected && (
        <LayerFrame
          itemId={item.id}
          transform={transform}
          view={view}
          isLocked={isLocked}
          sides={[]}
          cropRect={null}
          onHandlePress={(handle, { nativeEvent }) => onDrag(handle, nativeEvent)}
        >
          {!isLocked && <CaptionApplyProjectButton onApply={() => placeAllCaptions(target)} />}
        </LayerFrame>
      )}
    </>
  )
}

function CaptionApplyProjectButton({ onApply }: { onApply(): void }) {
  return (
    <button
      type="button"
      className="quobrix-caption-apply"
      data-gizmo="caption-apply-project"
      aria-label={translate('preview.captions.applyToProjectLabel')}
      title={translate('preview.captions.applyToProject')}
      onPointerDown={(event) => event.stopPropagation()}
      onMouseDown={(event) => {
        event.preventDefault()
        event.stopPropagation()
      }}
      onClick={onApply}
    >
      <svg viewBox="0 0 16 16" aria-hidden="true">
        <path d="M2.5 5.5h8v8h-8zM5.5 5.5v-3h8v8h-3" />
      </svg>
    </button>
  )
}

/** The same list until the captions themselves are tried out otherwise. */
function useTriedLooks(items: readonly CaptionItem[]): TriedLooks {
  // The store compares what a selector returns, and map makes a new array each time. The last
  // array is therefore kept and given back while its entries are the same objects: two captions
  // without an override yield one and the same [undefined, undefined] on every read. New items
  // start with a fresh memory.
  const read = useMemo(() => {
    let last: TriedLooks = []
    return ({ preview }: ReturnType<typeof PreviewOverrideStore.getState>) => {
      const next = items.map(({ id }) => preview[id]?.properties)
      // The length is compared too, as the first read starts from an empty list and its entries
      // may all be undefined.
      if (next.length !== last.length || next.some((look, at) => look !== last[at])) last = next
      return last
    }
  }, [items])
  return useStore(PreviewOverrideStore, read)
}

function useCaptionTargets(
  items: readonly CaptionItem[],
  tried: TriedLooks,
  frame: number,
): readonly CaptionTarget[] {
  const boxes = useGizmoDisplayTransforms(items, frame)
  // Changes when fonts have loaded and is used solely as a dependency below, so that lines
  // measured with a fallback font are measured again.
  const fonts = useSyncExternalStore(subscribeFontFamiliesLoaded, fontLoadGeneration)
  // biome-ignore lint/correctness/useExhaustiveDependencies: words are as wide as their font, once it is there
  return useMemo(() => {
    const measurer = sharedTextMeasurer()
    // Entries of tried belong to items by index, which holds because both come from the same list
    // in the same render.
    const shown = items.map((item, at) => patchItem(item, tried[at] ?? {}) as CaptionItem)
    // Without a measurer there are no sizes to draw, so no line gets a handle.
    return measurer ? captionGizmoTargets(shown, boxes, frame, openTimelineCanvas(), measurer) : []
  }, [items, boxes, tried, frame, fonts])
}

/** The edges of what platform buttons leave free, each with its margin. */
function SafeAreaGuides({ view }: { view: OverlayView }) {
  const { width, height } = view.projectSize
  const scale = overlayViewScale(view)
  const safe = platformSafeArea(width, height)
  // On a canvas 1000 px wide with left 100 and width 700, right is 800. At a scale of 0.5 that
  // guide is drawn at 400, while its label gives the margin in canvas px: 1000 - 800 = 200.
  const [right, bottom] = [safe.left + safe.width, safe.top + safe.height]
  const margin = (px: number) => `${Math.round(px)}px`
  // The gap of 16 is in px of the overlay and added after scaling, so the side labels keep their
  // distance from the top guide at any size of the preview.
  const labelTop = safe.top * scale + 16
  const top = translate('preview.captions.safeTop')
  const below = translate('preview.captions.safeBottom')
  return (
    <>
      <div className="quobrix-safe-guide" data-direction="horizontal" style={{ top: safe.top * scale }}>
        <span>{`${top} ${margin(safe.top)}`}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="horizontal" style={{ top: bottom * scale }}>
        <span>{`${below} ${margin(height - bottom)}`}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="vertical" style={{ left: safe.left * scale }}>
        <span style={{ top: labelTop, left: 4 }}>{margin(safe.left)}</span>
      </div>
      <div className="quobrix-safe-guide" data-direction="vertical" style={{ left: right * scale }}>
        <span style={{ top: labelTop, right: 4, left: 'auto' }}>{margin(width - right)}</span>
      </div>
    </>
  )
}
