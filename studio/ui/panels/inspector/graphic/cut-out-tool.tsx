/*
 * Lays an overlay on the viewer in which a click or a dragged box picks something in the current
 * frame, and writes the pick to the clip as an object matte. usePicking first has the segmentation
 * model read the frame and then turns a point or box into masks; the first mask in its list is the
 * one drawn and the one cut out. The picture button has the size of the source and is moved by the
 * clip's matrix, so pointer places can be read as shares of the source. A new frame empties the
 * list and is read afresh.
 */
import { type PointerEvent, useEffect, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { followScene } from '@/animation/follow/track-follow'
import { sourceMatrix } from '@/animation/follow/track-placements'
import { itemSourceTimeAt } from '@/animation/values/source-time'
import { IN_MEMORY } from '@/base/canvas-pool'
import { notices } from '@/base/notices'
import { errorText, newReason, TextError } from '@/base/text-error'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { getItemIntrinsicSize } from '@/document/core/item-rules'
import { KeyframesStore } from '@/document/core/keyframes-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { FractionPair, SubjectMatte, VideoItem } from '@/document/records'
import { setSubjectMatte } from '@/editing/clips/subject-matte'
import { openTimelineCanvas } from '@/editing/keys/evaluation-context'
import { segmentBox, segmentCandidates, segmentFrame } from '@/local-ai/vision/segmentation'
import { getMediaFileById } from '@/storage/library/media-lookup'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import './cut-out-tool.css'

/**
 * Where the model is to look: a box, or a point together with the candidate chosen among its
 * answers.
 */
type Subject = Pick<SubjectMatte, 'point' | 'candidate' | 'box'>

/** Something in the picture that can be cut out. */
interface Found {
  subject: Subject
  /** A square grid; above 0 is inside. */
  logits: Float32Array
}

/** Share of the picture: a shorter drag is a click. */
const SMALLEST_BOX = 0.02
/**
 * Red, green, blue and alpha out of 255; an alpha of 110 lets the picture show through.
 */
const MASK_COLOR = [64, 156, 255, 110]

/** Lies over the clip in the viewer: a click or a box finds what to cut out. */
export function CutOutTool({ item, onClose }: { item: VideoItem; onClose(): void }) {
  const translate = useTranslate()
  const frame = useStore(PlaybackStore, (state) => state.currentFrame)
  const viewer = document.querySelector<HTMLElement>('.quobrix-viewer-picture')
  const { width, height, fps } = openTimelineCanvas()
  // The canvas size steps in when the clip has no size of its own. The button's size and the
  // shares in placeOf must both use this same value.
  const source = getItemIntrinsicSize(item) ?? { width, height }
  const { isReady, found, look, choose } = usePicking(item, frame, fps, onClose)
  const press = useRef<FractionPair | null>(null)
  // This stands after the hooks, because React needs the same hooks in every render. A width of 0
  // would also make the scale below 0.
  if (!viewer || viewer.clientWidth === 0) return null

  const scale = viewer.clientWidth / width
  const { a, b, c, d, e, f } = sourceMatrix(item, frame, followScene())
  // The matrix counts from the middle of the canvas and CSS from the corner, so half the canvas is
  // added before scaling to viewer pixels. With a canvas 1920 wide in a viewer of 640, an e of 0
  // becomes (0 + 960) / 3 = 320.
  const matrix = [a, b, c, d, e + width / 2, f + height / 2].map((value) => value * scale)
  // Offsets are measured in the button's own box before its transform, so rotation and scale need
  // not be undone here.
  const placeOf = ({ nativeEvent }: PointerEvent): FractionPair => [
    nativeEvent.offsetX / source.width,
    nativeEvent.offsetY / source.height,
  ]
  const release = (event: PointerEvent) => {
    const from = press.current
    // Cleared at once, so that a release without a press of its own does nothing.
    press.current = null
    if (!from) return
    const to = placeOf(event)
    const [left, right] = [Math.min(from[0], to[0]), Math.max(from[0], to[0])]
    const [top, bottom] = [Math.min(from[1], to[1]), Math.max(from[1], to[1])]
    // Both sides must be longer than the limit. A drag of 0.3 by 0.01 is still a click, at the
    // place where it was released. The corners are sorted above, so a drag may go in any
    // direction.
    const isBox = Math.min(right - left, bottom - top) > SMALLEST_BOX
    void look(isBox ? { box: [left, top, right, bottom] } : { point: to })
  }
  const [best, ...others] = found
  const cutOut = ({ subject }: Found) => {
    // Writes a whole new record, so settings of an earlier matte, such as erase, are not passed
    // on. The time is worked out as it was for the model, because a point or box only has meaning
    // in its own frame.
    setSubjectMatte([item.id], {
      kind: 'object',
      at: sourceSeconds(item, frame, fps),
      cutOut: true,
      ...subject,
    })
    onClose()
  }
  const textOf = (key: TextIn<'editor.layerSection.subjectMatte'>) =>
    translate(`editor.layerSection.subjectMatte.${key}`)
  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape leaves from any of the buttons.
    <div
      className="quobrix-cut-out"
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        // React passes events from a portal on to the parents of CutOutTool, which would otherwise
        // see this Escape as well.
        event.stopPropagation()
        onClose()
      }}
    >
      <button
        type="button"
        className="quobrix-cut-out-picture"
        aria-label={textOf('cutOutToolHint')}
        aria-busy={!isReady}
        disabled={!isReady}
        style={{ ...source, transform: `matrix(${matrix.join()})` }}
        onPointerDown={(event) => {
          // With the pointer captured, the release reaches this button even if the drag ends
          // outside it.
          event.currentTarget.setPointerCapture(event.pointerId)
          press.current = placeOf(event)
        }}
        onPointerUp={release}
      >
        {best && <MaskView logits={best.logits} />}
      </button>
      <div className="quobrix-cut-out-bar">
        <span role="status">{textOf(isReady ? 'cutOutToolHint' : 'cutOutReading')}</span>
        {others.length > 0 && (
          <Button variant="secondary" size="xs" onClick={choose}>
            {textOf('cutOutOther')}
          </Button>
        )}
        <Button size="xs" disabled={!best} onClick={best && (() => cutOut(best))}>
          {textOf('cutOutApply')}
        </Button>
        <Button variant="ghost" size="xs" onClick={onClose}>
          {translate('common.cancel')}
        </Button>
      </div>
    </div>,
    viewer,
  )
}

/** The model looks at the frame under the playhead; what it finds there counts for that frame alone. */
function usePicking(item: VideoItem, frame: number, fps: number, onFailure: () => void) {
  // Remembers which frame was read, along with the file and time that later questions to the model
  // have to repeat.
  const [ready, setReady] = useState<{ frame: number; file: Blob; seconds: number } | null>(null)
  const [found, setFound] = useState<readonly Found[]>([])
  const { mediaId } = item
  // The tool cannot go on after an error, so the person is told and the caller's onFailure, here
  // onClose, ends it.
  const fail = (error: unknown) => {
    notices.error(errorText(error as Error))
    onFailure()
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each frame.
  useEffect(() => {
    // The cleanup sets this to false when the frame or media changes or the tool closes, so a late
    // result or error of an earlier read is dropped.
    let isCurrent = true
    setFound([])
    const read = async () => {
      const file = mediaId && (await getMediaFileById(mediaId))
      if (!file) throw new TextError(newReason('errors.clipFileMissing'))
      if (!isCurrent) return
      // Kept in ready, so that look asks about exactly the time that segmentFrame was given.
      const seconds = sourceSeconds(item, frame, fps)
      await segmentFrame(file, seconds)
      if (isCurrent) setReady({ frame, file, seconds })
    }
    read().catch((error) => isCurrent && fail(error))
    return () => {
      isCurrent = false
    }
  }, [mediaId, frame])
  const look = async (subject: Subject) => {
    if (!ready) return
    const { file, seconds } = ready
    try {
      if (subject.box) {
        // A box has a single answer, so no other selection is offered for it.
        return setFound([{ subject, logits: (await segmentBox(file, seconds, subject.box)).logits }])
      }
      // The point is present here, because release passes either a box or a point.
      const masks = await segmentCandidates(file, seconds, subject.point!)
      setFound(masks.map(({ logits, candidate }) => ({ subject: { ...subject, candidate }, logits })))
    } catch (error) {
      fail(error)
    }
  }
  // Comparing frames makes isReady false in the very render in which the playhead moves, before
  // the effect has run. The choose function moves the first entry to the end, so a, b, c becomes
  // b, c, a and repeated presses come round again.
  return {
    isReady: ready?.frame === frame,
    found,
    look,
    /** The next of what the click may have meant. */
    choose: () => setFound((all) => [...all.slice(1), ...all.slice(0, 1)]),
  }
}

function MaskView({ logits }: { logits: Float32Array }) {
  const canvas = useRef<HTMLCanvasElement>(null)
  // The logits come without their dimensions; the grid is square, so 4 values make a side of 2.
  const side = Math.round(Math.sqrt(logits.length))
  useEffect(() => {
    // A new ImageData is fully transparent, so only cells above 0 need colour. Each cell takes
    // four bytes: cell 3 starts at byte 12.
    const picture = new ImageData(side, side)
    for (const [cell, logit] of logits.entries()) if (logit > 0) picture.data.set(MASK_COLOR, cell * 4)
    canvas.current?.getContext('2d', IN_MEMORY)?.putImageData(picture, 0, 0)
  }, [logits, side])
  // A change of width or height clears a canvas. The effect runs after React has applied them, so
  // the mask is drawn on the resized canvas.
  return <canvas ref={canvas} width={side} height={side} />
}

function sourceSeconds(item: VideoItem, frame: number, fps: number): number {
  const keyframes = KeyframesStore.getState().getKeyframesForItem(item.id)
  // Keeps the playhead within the clip, whose last frame is one before its end. A clip from 30
  // with 90 frames covers 30 to 119, so a playhead at 200 gives the time of frame 119.
  const shown = Math.min(item.from + item.durationInFrames - 1, Math.max(item.from, frame))
  return itemSourceTimeAt(item, shown, fps, { keyframes })
}
