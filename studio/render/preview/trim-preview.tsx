/*
 * Shows the source pictures at the ends of clips while a cut is dragged or a clip is slipped. Both
 * previews read the edit from a store, work out the clips as they would become, and hand panels to
 * a common view that renders nothing into the document. That view starts the decoding and passes
 * its counter down, which makes the video canvases look into the cache again. Compound clips take
 * another path: each of their pictures keeps a renderer of its own for as long as the composition
 * stays the same.
 */
import { useEffect, useRef } from 'react'
import { clipSourceInfoAt } from '@/animation/values/source-time'
import { translate } from '@/base/translate'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import { patchItem } from '@/document/core/item-patch'
import { ItemsStore } from '@/document/core/items-store'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { resolveDrawnClip } from '@/document/core/linked-clips'
import type { CompositionItem, TimelineItem } from '@/document/records'
import { SlipPreviewStore, TrimPairPreviewStore, trimPairEditInfo } from '@/editing/interaction/edit-previews'
import { getCachedPredecodedBitmap, SAME_FRAME_SECONDS } from '@/media/frames/predecoded-frames'
import { CompoundFrames, compoundRequestOf } from './compound-frames'
import { trimmedSourceUrl, useTrimPanelPrefetch } from './trim-decodes'
import './trim-preview.css'

/** What a clip shows at one of its ends. */
export interface TrimPanel {
  item: TimelineItem
  /** Seconds. */
  sourceTime: number
  /**
   * Compound clips are drawn by this frame, videos by `sourceTime`.
   */
  sourceFrame: number
  timecode: string
  label: string
}

/** Seconds by which the shown picture may miss the wanted one until that is decoded. */
const STAND_IN_SECONDS = 2

/** Both sides of a cut that is being dragged, in place of the film. */
export function TrimPairPreview({ fps }: { fps: number }) {
  const {
    trimmedItemId,
    neighborItemId,
    handle,
    neighborDelta = 0,
  } = useStore(TrimPairPreviewStore, (pair) => pair)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  const [trimmedItem, neighborItem] = [trimmedItemId, neighborItemId].map((id) =>
    drawnClipOf(itemById.get(id ?? '')),
  )
  // No edit is under way, or one of its clips is not in the project.
  if (!trimmedItem || !neighborItem || !handle) return null
  const { leftItem, rightItem, outInfo, inInfo } = trimPairEditInfo({
    trimmedItem,
    neighborItem,
    handle,
    neighborDelta,
    fps,
  })
  return (
    <TrimPanelsView
      panels={[
        { item: leftItem, label: outLabel(), ...outInfo },
        { item: rightItem, label: inLabel(), ...inInfo },
      ]}
    />
  )
}

/** The ends of a clip whose content is slipped, with what they showed before in the corners. */
export function SlipPreview({ fps }: { fps: number }) {
  const { itemId, slipDelta } = useStore(SlipPreviewStore, (slip) => slip)
  const item = drawnClipOf(useStore(ItemsStore, ({ itemById }) => itemById.get(itemId ?? '')))
  if (!item) return null
  // Not every kind of item declares these fields, hence the cast; a missing start counts as 0.
  const { sourceStart = 0, sourceEnd } = item as { sourceStart?: number; sourceEnd?: number }
  // Start and end move by the same amount, so the length of the content is kept: a start of 10
  // slipped by 30 becomes 40. A clip without `sourceEnd` is not given one.
  const slipped = patchItem(item, {
    sourceStart: sourceStart + slipDelta,
    ...(sourceEnd !== undefined && { sourceEnd: sourceEnd + slipDelta }),
  })
  // The end of a clip is exclusive: one of 20 frames shows frame 19 last.
  const lastFrame = Math.max(0, item.durationInFrames - 1)
  // Read without subscribing; a change of keyframes alone does not draw this anew.
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  const panelAt = (clip: TimelineItem, frame: number, label = ''): TrimPanel => ({
    item: clip,
    label,
    ...clipSourceInfoAt(clip, frame, fps, keyframes),
  })
  return (
    <TrimPanelsView
      corners={[panelAt(item, 0), panelAt(item, lastFrame)]}
      panels={[panelAt(slipped, 0, inLabel()), panelAt(slipped, lastFrame, outLabel())]}
    />
  )
}

function TrimPanelsView({ panels, corners = [] }: { panels: TrimPanel[]; corners?: TrimPanel[] }) {
  // The large panels go before the corners, which puts their times first in the decoding. The
  // order must also stay the same between draws, as the history of a panel is kept by its
  // position.
  const decoded = useTrimPanelPrefetch([...panels, ...corners])
  return (
    <div className="quobrix-trim-preview" data-testid="trim-preview">
      {panels.map((panel, at) => (
        <figure key={panel.label}>
          <figcaption>
            {corners[at] && <PanelPicture panel={corners[at]} decoded={decoded} />}
            {panel.label}
          </figcaption>
          <div>
            <PanelPicture panel={panel} decoded={decoded} />
          </div>
          <time>{panel.timecode}</time>
        </figure>
      ))}
    </div>
  )
}

/** `decoded` grows with each picture that has come. */
function PanelPicture({ panel, decoded }: { panel: TrimPanel; decoded: number }) {
  const { item } = panel
  // Must come before the address is looked up, as a composition is rendered rather than decoded.
  if (item.type === 'composition') return <CompositionFrame item={item} frame={panel.sourceFrame} />
  const src = trimmedSourceUrl(item)
  if (src && item.type === 'image') return <img src={src} alt="" draggable={false} />
  if (!src || item.type !== 'video') {
    return <span>{item.label || translate(`editor.propertiesSidebar.kind.${item.type}`)}</span>
  }
  return <VideoFrame src={src} seconds={panel.sourceTime} decoded={decoded} />
}

function VideoFrame({ src, seconds, decoded }: { src: string; seconds: number; decoded: number }) {
  const canvas = useElement<HTMLCanvasElement>()
  // biome-ignore lint/correctness/useExhaustiveDependencies: another picture may be in the cache
  useEffect(() => {
    // The exact frame is preferred, else one up to two seconds off. With neither, the canvas keeps
    // its last picture rather than going blank; each growth of `decoded` tries again.
    const picture =
      getCachedPredecodedBitmap(src, seconds, SAME_FRAME_SECONDS) ??
      getCachedPredecodedBitmap(src, seconds, STAND_IN_SECONDS)
    if (picture) draw(canvas.current, picture)
  }, [src, seconds, decoded])
  return <canvas ref={canvas} />
}

function CompositionFrame({ item, frame }: { item: CompositionItem; frame: number }) {
  const canvas = useElement<HTMLCanvasElement>()
  const frames = useRef<CompoundFrames>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each step of a drag makes another item
  useEffect(() => {
    const screen = canvas.current
    const request = compoundRequestOf(item)
    if (!request) return
    const { width, height } = screen.getBoundingClientRect()
    // The layout size is in CSS pixels; the ratio turns it into pixels of the screen, so 160 wide
    // at a ratio of 2 asks for 320.
    const box = { width: width * devicePixelRatio, height: height * devicePixelRatio }
    const opened = new CompoundFrames(request, box, (picture) => draw(screen, picture))
    frames.current = opened
    return () => {
      frames.current = null
      opened.dispose()
    }
  }, [item.compositionId])
  // biome-ignore lint/correctness/useExhaustiveDependencies: another composition has other frames
  useEffect(() => {
    void frames.current?.draw(frame)
  }, [item.compositionId, frame])
  return <canvas ref={canvas} />
}

/**
 * Setting the size also clears the canvas, so it has to come before the drawing. The pixels are
 * copied at once, and `picture` is not kept.
 */
function draw(canvas: HTMLCanvasElement, picture: ImageBitmap | OffscreenCanvas): void {
  canvas.width = picture.width
  canvas.height = picture.height
  canvas.getContext('2d')?.drawImage(picture, 0, 0)
}

/** A linked sound is trimmed with the picture that it belongs to. */
function drawnClipOf(item: TimelineItem | undefined): TimelineItem | undefined {
  return item && resolveDrawnClip(ItemsStore.getState().items, item)
}

function inLabel(): string {
  return translate('preview.trim.in')
}

function outLabel(): string {
  return translate('preview.trim.out')
}
