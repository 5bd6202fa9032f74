import { Diamond } from 'lucide'
import { newId } from '@/base/ids'
import { useStore } from '@/base/use-store'
import { PlaybackStore } from '@/document/core/playback-store'
import type { TextChange, TextItem } from '@/document/records'
import { MAX_TEXT_CHANGES } from '@/document/records/text'
import { addTextChange, removeTextChange } from '@/document/values/text-changes'
import { Button, IconButton } from '@/ui/kit/button'
import { createIcon } from '@/ui/kit/icon'
import { ChevronRightIcon } from '@/ui/kit/icons'
import { useTranslate } from '@/ui/kit/use-translate'
import { commitPatch } from '../inspector/property-edits'
import { PropertyRow } from '../inspector/property-rows'
import './text-changes-row.css'

const ChangeIcon = createIcon(Diamond, 'ChangeIcon')

/** From which frames on the layer says something else. */
export function TextChangesRow({ item }: { item: TextItem }) {
  const translate = useTranslate()
  const { from, durationInFrames, textChanges = [] } = item
  const frame = useStore(PlaybackStore, ({ currentFrame }) => currentFrame - from)
  const isOnLayer = frame >= 0 && frame < durationInFrames
  const isChange = textChanges.some((change) => change.frame === frame)
  const isFull = textChanges.length >= MAX_TEXT_CHANGES
  const previous = textChanges.findLast((change) => change.frame < frame)
  const next = textChanges.find((change) => change.frame > frame)
  const goTo = (change: TextChange) => PlaybackStore.getState().setCurrentFrame(from + change.frame)
  const toggle = () =>
    commitPatch([item.id], (text) => {
      const changes = isChange ? removeTextChange(text as TextItem, frame) : addWords(text as TextItem, frame)
      return { textChanges: changes.length > 0 ? changes : undefined }
    })
  return (
    <div className="quobrix-text-changes">
      <PropertyRow label={translate('editor.textChanges.title')}>
        <output>
          {textChanges.length > 0
            ? translate('editor.textChanges.count', { count: textChanges.length })
            : translate('editor.textChanges.none')}
        </output>
        <Button
          variant="ghost"
          size="icon-xs"
          data-direction="previous"
          aria-label={translate('editor.textChanges.previous')}
          disabled={!previous}
          onClick={() => previous && goTo(previous)}
        >
          <ChevronRightIcon />
        </Button>
        <IconButton
          icon={ChangeIcon}
          label={translate(isChange ? 'textPanel.removeChange' : 'textPanel.addChange')}
          aria-pressed={isChange}
          data-used={textChanges.length > 0 || undefined}
          disabled={!isOnLayer || (!isChange && (frame === 0 || isFull))}
          onClick={toggle}
        />
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('editor.textChanges.next')}
          disabled={!next}
          onClick={() => next && goTo(next)}
        >
          <ChevronRightIcon />
        </Button>
      </PropertyRow>
    </div>
  )
}

/** The words alone, so that the layer's style goes on for all of its texts. */
function addWords(item: TextItem, at: number): TextChange[] {
  return addTextChange(item, at, newId()).map((change) => {
    if (change.frame !== at) return change
    const { id, frame, text, textSpans, spanLayout } = change
    return { id, frame, text, ...(textSpans && { textSpans }), ...(spanLayout && { spanLayout }) }
  })
}
