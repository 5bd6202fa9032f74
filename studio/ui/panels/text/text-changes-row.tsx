/*
 * Shows how many times the words of a layer change, steps the playhead between those changes, and
 * adds or removes one at the playhead. Changes are stored in frames counted from the layer's
 * start, while the playhead counts from the start of the timeline, so `from` is added or
 * subtracted wherever the two meet. What the row shows comes from small subscriptions to the
 * playback store; the click handlers read the store at the moment they run.
 */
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
import { useIsUnderPlayhead } from '../color/under-playhead'
import { commitPatch } from '../inspector/property-edits'
import { PropertyRow } from '../inspector/property-rows'
import './text-changes-row.css'

const ChangeIcon = createIcon(Diamond, 'ChangeIcon')

/** From which frames on the layer says something else. */
export function TextChangesRow({ item }: { item: TextItem }) {
  const translate = useTranslate()
  // With `from` at 100, a change stored at frame 24 takes place at playhead frame 124.
  const { from, textChanges = [] } = item
  // Each of these stays the same for many frames, so that playing doesn't draw the row anew.
  const isOnLayer = useIsUnderPlayhead(item)
  const isAtStart = useStore(PlaybackStore, ({ currentFrame }) => currentFrame === from)
  const isChange = useStore(PlaybackStore, ({ currentFrame }) =>
    textChanges.some(({ frame }) => from + frame === currentFrame),
  )
  // `findLast` gives the nearest earlier change as long as the list is sorted by frame. The test
  // is strict, so a playhead standing on a change skips it: with changes at 110 and 130 and the
  // playhead at 130, this is 110.
  const previous = useStore(PlaybackStore, ({ currentFrame }) =>
    textChanges.findLast(({ frame }) => from + frame < currentFrame),
  )
  const next = useStore(PlaybackStore, ({ currentFrame }) =>
    textChanges.find(({ frame }) => from + frame > currentFrame),
  )
  // Stops adding alone; a change under the playhead can still be removed from a full list.
  const isFull = textChanges.length >= MAX_TEXT_CHANGES
  const goTo = (change: TextChange) => PlaybackStore.getState().setCurrentFrame(from + change.frame)
  const toggle = () => {
    // Read on click, because the row isn't drawn for each frame and so holds no current frame of
    // its own.
    const frame = PlaybackStore.getState().currentFrame - from
    commitPatch([item.id], (text) => {
      const changes = isChange ? removeTextChange(text as TextItem, frame) : addWords(text as TextItem, frame)
      return { textChanges: changes.length > 0 ? changes : undefined }
    })
  }
  // Adding is barred on the layer's first frame, where its own text begins. An existing change can
  // be removed there too.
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
          disabled={!isOnLayer || (!isChange && (isAtStart || isFull))}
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
  // `addTextChange` gets the new id and returns the list; just the entry at this frame is then cut
  // down, and the others pass through as they are.
  return addTextChange(item, at, newId()).map((change) => {
    if (change.frame !== at) return change
    const { id, frame, text, textSpans, spanLayout } = change
    // Spans and their layout are left out when unset, not stored as undefined keys.
    return { id, frame, text, ...(textSpans && { textSpans }), ...(spanLayout && { spanLayout }) }
  })
}
