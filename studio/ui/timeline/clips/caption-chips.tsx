import { useStore } from '@/base/use-store'
import type { CaptionCue, CaptionItem } from '@/document/records'
import { parseSubtitleMarkup } from '@/text/captions/markup'
import { useTranslate } from '@/ui/kit/use-translate'
import { CaptionSelectionStore } from '@/ui/panels/captions/caption-selection'
import { useContentPixelsPerSecond } from '../viewport/content-zoom'
import { frameToPixels } from '../viewport/scale'
import { useShownFrames } from '../viewport/shown-frames'
import { captionChipText, keepFromClip, placeInCaptions, showCaptionMoment } from './caption-moments'
import { CaptionWords } from './caption-words'

/** Below it the words of a line would be cut off. */
const NARROWEST_WORD_PX = 36
/** What is left of a narrower line is nothing to see. */
const NARROWEST_LINE_PX = 5

/** The lines of a caption clip in or near the view, each over the time that it shows; word by word where there is room. */
export function CaptionChips({ item, fps }: { item: CaptionItem; fps: number }) {
  // The scale of the content trails a zoom out: by it alone all lines of the film would be drawn for a moment.
  const pixelsPerSecond = Math.min(useContentPixelsPerSecond(), frameToPixels(fps))
  const shown = useShownFrames()
  const cues = item.cues.filter(
    ({ startSeconds, endSeconds }) =>
      item.from + startSeconds * fps < shown.end &&
      item.from + endSeconds * fps > shown.start &&
      (endSeconds - startSeconds) * pixelsPerSecond >= NARROWEST_LINE_PX,
  )
  return cues.map((cue) => {
    const { words = [], startSeconds, endSeconds } = cue
    const widthPx = (endSeconds - startSeconds) * pixelsPerSecond
    return words.length > 0 && widthPx / words.length >= NARROWEST_WORD_PX ? (
      <CaptionWords key={cue.id} item={item} cue={cue} fps={fps} />
    ) : (
      <CaptionPhrase key={cue.id} item={item} cue={cue} fps={fps} />
    )
  })
}

function CaptionPhrase({ item, cue, fps }: { item: CaptionItem; cue: CaptionCue; fps: number }) {
  const translate = useTranslate()
  const { plainText: text } = parseSubtitleMarkup(cue.text)
  const isSelected = useStore(
    CaptionSelectionStore,
    ({ selected }) => selected?.cueId === cue.id && selected.captionId === item.id,
  )
  return (
    <button
      type="button"
      className="quobrix-caption-chip"
      aria-label={translate('timeline.captions.phrase', { text })}
      aria-pressed={isSelected}
      data-hidden={cue.hidden || undefined}
      dir="auto"
      style={placeInCaptions(item, cue, fps)}
      onPointerDown={keepFromClip}
      onClick={(event) => showCaptionMoment(event, item, cue, fps, { cueId: cue.id })}
    >
      {captionChipText(cue)}
    </button>
  )
}
