/*
 * Builds the toolbar of the keyframe editor from the selected keys and the editor's stores. The
 * selection decides which controls are enabled, which easing is marked and which frame is shown,
 * and the buttons pass their work on to the selection, clipboard and easing functions. Filter,
 * clip choice and zoom write to the editor's own stores instead. The first selected key stands for
 * the whole selection in the easing picker.
 */
import { ClipboardPaste, Copy, ListFilter, Scissors, Trash2 } from 'lucide'
import type { TextIn } from '@/base/translate'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { SelectionStore } from '@/document/core/selection-store'
import type { TimelineItem } from '@/document/records'
import { easingLabel } from '@/locales/catalogue-names'
import { createIcon } from '@/ui/kit/icon'
import { LongChoice } from '@/ui/kit/long-choice'
import { NumberField } from '@/ui/kit/number-field'
import { Separator } from '@/ui/kit/separator'
import { Slider } from '@/ui/kit/slider'
import { useTranslate } from '@/ui/kit/use-translate'
import { ToolbarButton } from '../toolbar/toolbar-button'
import { EasingPicker } from './easing-picker'
import { KeyframeEditorModeStore } from './editor-mode'
import { KeyframeEditorStore } from './editor-store'
import { keyframeScale } from './editor-view'
import { GraphValueStore } from './graph-view'
import { FitIcon, HorizontalZoom } from './horizontal-zoom'
import { INTERPOLATION_IDS, InterpolationControls } from './interpolation-controls'
import type { RowKey } from './key-rows'
import type { KeySheet } from './key-sheet'
import { setSelectedEasing } from './key-timing'
import { copySelectedKeyframes, KeyframeClipboardStore, pasteKeyframes } from './keyframe-clipboard'
import { moveSelectedKeysTo, removeSelectedKeys, selectedKeysOf, sharedFrameOf } from './selected-keys'

const CopyIcon = createIcon(Copy, 'CopyIcon')
const CutIcon = createIcon(Scissors, 'CutIcon')
const PasteIcon = createIcon(ClipboardPaste, 'PasteIcon')
const RemoveIcon = createIcon(Trash2, 'RemoveIcon')
const FilterIcon = createIcon(ListFilter, 'FilterIcon')

/** What can be done with the selected keys, and how the editor shows them. */
export function EditorToolbar({ sheet }: { sheet: KeySheet }) {
  const translate = useTranslate()
  // The selector ignores the state it is given: the keys come from selectedKeysOf and the sheet.
  // The subscription is there to have it run again when the editor store changes.
  const chosen = useStore(KeyframeEditorStore, () => selectedKeysOf(sheet))
  const keyframedOnly = useStore(KeyframeEditorStore, (state) => state.keyframedOnly)
  const isGraph = useStore(KeyframeEditorModeStore, (state) => state.mode === 'graph')
  // Undefined when nothing is selected, hence the null fallbacks for the interpolation controls
  // and the easing picker.
  const [first] = chosen
  // An interpolation is marked if all the keys share it and none has an outgoing temporal ease.
  // One linear and one spring key therefore mark none. The test is also true for an empty
  // selection, so its use below checks for a first key as well.
  const isEasedAlike = chosen.every(
    ({ easing, temporalEase }) => !temporalEase?.out && easing === first?.easing,
  )
  const hasSelection = chosen.length > 0
  return (
    <div
      className="quobrix-keyframe-toolbar"
      role="toolbar"
      aria-label={translate('timeline.keyframeEditor.label')}
    >
      <ClipName item={sheet.item} />
      <ToolbarButton
        icon={FilterIcon}
        label={translate('timeline.keyframeEditor.keyframedOnly')}
        isPressed={keyframedOnly}
        onClick={() => KeyframeEditorStore.setState({ keyframedOnly: !keyframedOnly })}
      />
      <Separator orientation="vertical" />
      <InterpolationControls
        options={INTERPOLATION_IDS.map((value) => ({
          value,
          label: easingLabel(value),
        }))}
        selected={first && isEasedAlike ? first.easing : null}
        disabled={!hasSelection}
        onSelect={(value) => setSelectedEasing(value)}
      />
      <EasingPicker keyframe={first ?? null} />
      <Separator orientation="vertical" />
      <KeyframeClipboardToolbar hasSelection={hasSelection} />
      <span className="quobrix-keyframe-toolbar-room" />
      {hasSelection && <FrameFields item={sheet.item} chosen={chosen} />}
      <HorizontalZoom scale={keyframeScale} fitLabel={translate('timeline.keyframeEditor.showWholeClip')} />
      {isGraph && <VerticalZoom />}
    </div>
  )
}

/** With several clips selected, the one to edit is chosen here. */
function ClipName({ item }: { item: TimelineItem }) {
  const translate = useTranslate()
  // With one clip selected, or none, there is nothing to choose between and the name is plain
  // text.
  const isOneOfSeveral = useStore(SelectionStore, (state) => state.selectedItemIds.length > 1)
  if (!isOneOfSeveral) return <strong data-tooltip="">{item.label}</strong>
  return (
    <LongChoice
      className="quobrix-keyframe-clip"
      label={translate('timeline.keyframeEditor.clip')}
      value={item.id}
      name={item.label}
      readOptions={() => {
        // Reads both stores when the options are asked for, so the toolbar need not render again
        // for each change of items. An id without an item gets an empty label instead of failing.
        const { itemById } = ItemsStore.getState()
        return SelectionStore.getState().selectedItemIds.map((id) => [id, itemById.get(id)?.label ?? ''])
      }}
      onChange={(chosenItemId) => KeyframeEditorStore.setState({ chosenItemId })}
    />
  )
}

/**
 * Copy, cut and remove need a selection, while paste depends on the clipboard alone. While a cut
 * is pending, the paste button is pressed and labelled as a move, and a note beside it says so.
 * Copy is called through an arrow function, so that nothing handed over by the click can arrive as
 * the argument with which the cut button passes true.
 */
function KeyframeClipboardToolbar({ hasSelection }: { hasSelection: boolean }) {
  const translate = useTranslate()
  const isEmpty = useStore(KeyframeClipboardStore, (state) => state.keyframes.length === 0)
  const isCut = useStore(KeyframeClipboardStore, (state) => state.cut !== null)
  // Limits the names to known keys of this translation section, so a mistyped one fails type
  // checking.
  const text = (name: TextIn<'timeline.keyframeEditor'>) => translate(`timeline.keyframeEditor.${name}`)
  return (
    <>
      <ToolbarButton
        icon={CopyIcon}
        label={text('copySelectedKeyframes')}
        disabled={!hasSelection}
        onClick={() => copySelectedKeyframes()}
      />
      <ToolbarButton
        icon={CutIcon}
        label={text('cutSelectedKeyframes')}
        disabled={!hasSelection}
        onClick={() => copySelectedKeyframes(true)}
      />
      <ToolbarButton
        icon={PasteIcon}
        label={text(isCut ? 'moveKeyframesFromClipboard' : 'pasteKeyframes')}
        isPressed={isCut || undefined}
        disabled={isEmpty}
        onClick={pasteKeyframes}
      />
      {isCut && <span className="quobrix-keyframe-cut">{text('cut')}</span>}
      <ToolbarButton
        icon={RemoveIcon}
        label={text('removeSelectedKeyframes')}
        disabled={!hasSelection}
        onClick={removeSelectedKeys}
      />
    </>
  )
}

/** The frame of the selected keys, in the clip and on the timeline. */
function FrameFields({ item, chosen }: { item: TimelineItem; chosen: readonly RowKey[] }) {
  const translate = useTranslate()
  // Null when the keys have no frame in common; both fields then read as mixed and are disabled.
  const shared = sharedFrameOf(chosen)
  const { from, durationInFrames } = item
  // Both fields show the same frame and differ by an offset, which is the clip's start for the
  // timeline field.
  const fields = [
    { name: 'clipFrame', offset: 0 },
    { name: 'timelineFrame', offset: from },
  ] as const
  // The offset is added to the value and the limits and taken off again on commit, so
  // moveSelectedKeysTo gets a clip frame from either field. For a clip from 100 with 50 frames,
  // keys at 12 show as 12 within 0 to 49 and as 112 within 100 to 149. Entering 120 in the
  // timeline field moves them to 20.
  return fields.map(({ name, offset }) => (
    <span
      key={name}
      className="quobrix-keyframe-frame"
      data-tooltip={translate(`timeline.keyframeEditor.${name}`)}
    >
      <NumberField
        label={translate(`timeline.keyframeEditor.${name}`)}
        mark={translate(`timeline.keyframeEditor.${name}Mark`)}
        value={shared === null ? 'mixed' : Math.round(shared + offset)}
        min={offset}
        max={offset + durationInFrames - 1}
        disabled={shared === null}
        onCommit={(frame) => moveSelectedKeysTo(frame - offset)}
      />
    </span>
  ))
}

/**
 * The slider writes each live change to the graph's store at once, so its commit has nothing left
 * to do. The fit button sets the zoom to 0, the lower end of the slider.
 */
function VerticalZoom() {
  const translate = useTranslate()
  const zoom = useStore(GraphValueStore, (state) => state.zoom)
  return (
    <span className="quobrix-keyframe-zoom">
      <Slider
        label={translate('timeline.keyframeEditor.verticalZoom')}
        min={0}
        max={1}
        step={0.02}
        value={zoom}
        onLiveChange={(next) => GraphValueStore.getState().zoomValues(next)}
        onCommit={() => {}}
      />
      <ToolbarButton
        icon={FitIcon}
        label={translate('timeline.keyframeEditor.fitValues')}
        onClick={() => GraphValueStore.getState().zoomValues(0)}
      />
    </span>
  )
}
