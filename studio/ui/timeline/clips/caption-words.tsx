/*
 * Draws the words of one caption line as buttons placed by their times, and lets the border
 * between two neighbours be dragged. A click on a word goes to the shared caption helper, which
 * selects it and moves the playhead. A drag shifts just the handle on the screen; on release the
 * distance becomes seconds, is translated to the time of the source clip, and is written by a
 * single caption command.
 */
import { type PointerEvent, useState } from 'react'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { CaptionCue, CaptionItem, CaptionWord } from '@/document/records'
import { cueSecondsAt } from '@/document/values/cue-times'
import { isTranscriptCaption } from '@/text/captions/caption-items'
import { editCaptionCue } from '@/text/captions/commands'
import { useTranslate } from '@/ui/kit/use-translate'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { keepFromClip, placeInCaptions, showCaptionMoment } from './caption-moments'

interface CaptionWordsProps {
  item: CaptionItem
  cue: CaptionCue
  fps: number
}

/** The words of a line over the time in which each is said; the borders between them can be dragged. */
export function CaptionWords({ item, cue, fps }: CaptionWordsProps) {
  const translate = useTranslate()
  const words = cue.words ?? []
  // Yields the id and not the time, so the result stays the same while the playhead moves within a
  // word.
  const activeId = useStore(PlaybackStore, ({ currentFrame }) => {
    const seconds = cueSecondsAt(currentFrame - item.from, fps)
    // The end is exclusive: with words at 1.0 to 1.5 and 1.5 to 2.0 seconds, 1.5 belongs to the
    // second alone. In a pause no word is active.
    return words.find(({ startSeconds, endSeconds }) => startSeconds <= seconds && seconds < endSeconds)?.id
  })
  return words.map((word, at) => {
    // Undefined behind the last word, which therefore gets no border.
    const next = words[at + 1]
    const { id, text } = word
    return (
      <span key={id} className="quobrix-caption-chip-place" style={placeInCaptions(item, word, fps)}>
        <button
          type="button"
          className="quobrix-caption-chip"
          aria-label={translate('timeline.captions.word', { text })}
          aria-current={id === activeId || undefined}
          data-hidden={cue.hidden || undefined}
          dir="auto"
          onPointerDown={keepFromClip}
          onClick={(event) => showCaptionMoment(event, item, word, fps, { cueId: cue.id, wordId: id })}
        >
          {text}
        </button>
        {next && isTranscriptCaption(item) && (
          <WordBorder captionId={item.id} cueId={cue.id} word={word} next={next} />
        )}
      </span>
    )
  })
}

interface WordBorderProps {
  captionId: string
  cueId: string
  word: CaptionWord
  next: CaptionWord
}

function WordBorder({ captionId, cueId, word, next }: WordBorderProps) {
  const translate = useTranslate()
  const pixelsPerSecond = useContentPixelsPerSecond()
  // Holds the look of a running drag; the caption itself does not change before the release.
  const [shiftPx, setShiftPx] = useState(0)
  const label = translate('timeline.captions.boundary', {
    before: word.text,
    after: next.text,
  })
  const drag = (press: PointerEvent<HTMLElement>) => {
    press.stopPropagation()
    // Kept beside the state because the handlers belong to the render of the press and would still
    // see its old shiftPx at the end.
    let shift = 0
    startPointerDrag(press, {
      holder: press.currentTarget,
      move: ({ clientX }) => {
        // Measured from the press and not added up from step to step, so a missed move does no
        // harm.
        shift = clientX - press.clientX
        setShiftPx(shift)
      },
      end: () => {
        setShiftPx(0)
        // At 100 pixels per second a drag of 30 pixels is 0.3 seconds.
        moveWordBorder({ captionId, cueId, wordId: word.id }, shift / pixelsPerSecond)
      },
      // The handle goes back, and no edit is made.
      cancel: () => setShiftPx(0),
    })
  }
  return (
    <button
      type="button"
      className="quobrix-caption-border"
      tabIndex={-1}
      aria-label={label}
      title={label}
      style={{ translate: `${shiftPx}px` }}
      onPointerDown={drag}
      onClick={keepFromClip}
    />
  )
}

/** Seconds of the timeline; the words keep those of their source. */
function moveWordBorder(
  { captionId, cueId, wordId }: { captionId: string; cueId: string; wordId: string },
  seconds: number,
): void {
  // Looked up at the release, so that changes made during the drag count.
  const { itemById } = ItemsStore.getState()
  const caption = itemById.get(captionId)
  // A press without a shift must not become an edit.
  if (seconds === 0 || !isTranscriptCaption(caption)) return
  // The words of the transcript carry times of the source, unlike those of the line on screen.
  const words = caption.transcript.cues.find((cue) => cue.id === cueId)?.words ?? []
  const clip = itemById.get(caption.source.clipId)
  const at = words.findIndex(({ id }) => id === wordId)
  // Of a clip that plays backward the later word is the earlier one in the source.
  const [first, delta] = clip?.isReversed ? [words[at - 1], -seconds] : [words[at], seconds]
  // Also ends here when the word is gone: findIndex gives -1, and neither index then finds one.
  if (!first) return
  // At speed 2 a second of the timeline covers two of the source: a drag of 0.3 moves a border at
  // 4.0 to 4.6, or to 3.4 when the clip plays backward. Without the clip the speed counts as 1.
  const border = first.endSeconds + delta * (clip?.speed ?? 1)
  editCaptionCue(captionId, cueId, { type: 'word-boundary', wordId: first.id, seconds: border })
}
