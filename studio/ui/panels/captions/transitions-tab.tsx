/*
 * Offers the motions by which lines and words come in, as tiles that show them on the current
 * look, with rows for their speed below. It keeps no state: look and motion come from the parent,
 * and choices and speed changes go back through the callbacks. The word scope has no speed rows.
 */
import { useMemo } from 'react'
import { entriesOf } from '@/base/entries-of'
import type { TextIn } from '@/base/translate'
import type { CaptionMotionSettings, CaptionPresentation } from '@/document/records'
import { useTranslate } from '@/ui/kit/use-translate'
import type { StylingScope } from './caption-selection'
import { CaptionStyleTile } from './caption-style-gallery'
import { MotionSpeedRows } from './caption-style-panel'

/**
 * The ids are stored as the chosen motion and also serve as keys of the translated labels.
 */
const MOTION_GROUPS = {
  soft: ['none', 'fade', 'zoom'],
  moving: ['rise', 'drop', 'slide'],
  lively: ['pop', 'bounce', 'tilt'],
} as const

interface TransitionsTabProps {
  scope: StylingScope
  look: CaptionPresentation
  motion: CaptionMotionSettings
  /** Of the selected word, for its tiles. */
  word: { text: string; motion?: string } | null
  onChoose(presetId: string): void
  onTrySpeed(change: CaptionMotionSettings): void
  onChangeSpeed(change: CaptionMotionSettings): void
}

/** How lines and words come in. */
export function TransitionsTab(props: TransitionsTabProps) {
  const { scope, look, motion, word, onChoose, onTrySpeed, onChangeSpeed } = props
  const translate = useTranslate()
  // A word without a motion of its own shows the one set for words in general. With nothing set,
  // the tile for none is marked.
  const currentId = (word ? (word.motion ?? motion.word) : motion.caption) ?? 'none'
  return (
    <div className="quobrix-caption-transitions">
      <p className="quobrix-caption-note">{translate(`captionEditor.transitionFor.${scope}`)}</p>
      {entriesOf(MOTION_GROUPS).map(([group, presetIds]) => (
        <section key={group} aria-label={translate(`captionEditor.motionGroups.${group}`)}>
          <h3>{translate(`captionEditor.motionGroups.${group}`)}</h3>
          <div className="quobrix-caption-tiles" data-columns="2">
            {presetIds.map((id) => (
              <MotionTile
                key={id}
                id={id}
                look={look}
                word={word}
                isSelected={id === currentId}
                onChoose={onChoose}
              />
            ))}
          </div>
        </section>
      ))}
      {scope !== 'word' && <MotionSpeedRows motion={motion} onTry={onTrySpeed} onChange={onChangeSpeed} />}
    </div>
  )
}

interface MotionTileProps extends Pick<TransitionsTabProps, 'look' | 'word' | 'onChoose'> {
  id: TextIn<'captionEditor.motions'>
  isSelected: boolean
}

function MotionTile({ id, look, word, isSelected, onChoose }: MotionTileProps) {
  const translate = useTranslate()
  const label = translate(`captionEditor.motions.${id}`)
  // Only the word or the caption part is swapped for this tile's motion, so the preview keeps the
  // other settings, speed included.
  const tried = useMemo(
    () => ({ ...look, motion: { ...look.motion, [word ? 'word' : 'caption']: id } }),
    [look, word, id],
  )
  // The sample text is the selected word, or the motion's own label when lines are styled.
  return (
    <CaptionStyleTile
      look={tried}
      label={label}
      arriving={word?.text ?? label}
      isSelected={isSelected}
      onChoose={() => onChoose(id)}
    />
  )
}
