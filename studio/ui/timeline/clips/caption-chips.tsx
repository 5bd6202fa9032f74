import type { CaptionItem } from '@/document/records'

/** The lines of a caption clip, each over the time that it shows. */
export function CaptionChips({ item, fps }: { item: CaptionItem; fps: number }) {
  const seconds = item.durationInFrames / fps
  return item.cues.map(({ id, text, emoji, hidden, startSeconds, endSeconds }) => (
    <span
      key={id}
      className="quobrix-caption-chip"
      data-hidden={hidden || undefined}
      dir="auto"
      style={{
        left: `${(100 * startSeconds) / seconds}%`,
        width: `calc(${(100 * (endSeconds - startSeconds)) / seconds}% - 2px)`,
      }}
    >
      {emoji ? `${emoji} ${text}` : text}
    </span>
  ))
}
