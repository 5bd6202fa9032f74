/*
 * Draws a pair of rows for the fade at the start and the fade at the end, in seconds.
 * `FadesSection` uses them for the picture, and because the pair is a prop the same rows can serve
 * the sound. The project's frame rate turns clip lengths into the upper limit.
 */
import { useStore } from '@/base/use-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import type { TimelineItem } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { PlainNumberRow } from './plain-number-row'
import { PropertySection } from './property-rows'

type Fade = 'fadeIn' | 'fadeOut' | 'audioFadeIn' | 'audioFadeOut'

export function FadesSection({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  return (
    <PropertySection
      title={translate('editor.inspector.fades')}
      defaultOpen={items.some(({ fadeIn, fadeOut }) => fadeIn || fadeOut)}
    >
      <FadeRows items={items} fades={['fadeIn', 'fadeOut']} />
    </PropertySection>
  )
}

/** Seconds at the start and at the end of the clips, of the picture or of the sound. */
export function FadeRows({ items, fades }: { items: readonly TimelineItem[]; fades: readonly [Fade, Fade] }) {
  const translate = useTranslate()
  const fps = useStore(useTimelineStore, (state) => state.fps)
  // The shortest clip sets the limit, so the value fits all of them: at 30 fps, clips of 90 and
  // 150 frames last 3 and 5 seconds, and the maximum is 3.
  const longest = Math.min(...items.map(({ durationInFrames }) => durationInFrames / fps))
  const labels = [translate('editor.inspector.fadeIn'), translate('editor.inspector.fadeOut')]
  // Labels go by position, so the fade at the start must come first in the pair. Entering 0 stores
  // `undefined`, which removes the fade instead of keeping a zero.
  return fades.map((fade, at) => (
    <PlainNumberRow
      key={fade}
      items={items}
      label={labels[at]!}
      unit="s"
      min={0}
      max={longest}
      step={0.05}
      read={(item) => item[fade]}
      patchOf={(_, seconds) => ({ [fade]: seconds || undefined })}
    />
  ))
}
