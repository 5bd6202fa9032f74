import { Fragment, type MouseEvent, type SyntheticEvent } from 'react'
import type { Point } from '@/base/geometry'
import type { HotkeyCommand } from '@/base/hotkeys'
import { firstOf } from '@/base/known-entries'
import { type TextIn, translate } from '@/base/translate'
import { areContiguousPieces } from '@/document/core/clip-pieces'
import { isGroupController } from '@/document/core/item-rules'
import { ItemsStore } from '@/document/core/items-store'
import { linkedGroupMembers } from '@/document/core/linked-clips'
import { CompositionNavigationStore } from '@/document/core/navigation-store'
import { PlaybackStore } from '@/document/core/playback-store'
import { SelectionStore } from '@/document/core/selection-store'
import { useTimelineStore } from '@/document/core/timeline-store'
import { isTransitionCapable } from '@/document/core/transition-rules'
import type { TimelineItem } from '@/document/records'
import { requestReverseItems } from '@/editing/clips/clip-modes'
import { canFreezeAt } from '@/editing/clips/freeze-frame'
import { canLinkItems, linkItems, unlinkItems } from '@/editing/clips/links'
import { joinItems } from '@/editing/clips/split'
import { hasTimeRemapKeys } from '@/editing/clips/time-lanes'
import { trimAnimationToBounds } from '@/editing/keys/keyframe-commands'
import { tellRefusal } from '@/editing/refusals'
import { requestCompoundClip, requestDissolve } from '@/editing/structure/compound-requests'
import { GradeClipboardStore } from '@/effects/color/grade-clipboard'
import { exportClipGradeLut } from '@/media/export/grade-lut'
import { canConvertToShapes, isTraceablePicture } from '@/render/shapes/convertible-layers'
import { MediaLibraryStore } from '@/storage/library/media-library-store'
import { hostedAccount } from '@/storage/session'
import { captionItemOf, soundingSpeechClips } from '@/text/captions/caption-items'
import { consolidateCaptions, subtitlesOver } from '@/text/captions/commands'
import {
  ContextMenu,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { useTranslate } from '@/ui/kit/use-translate'
import {
  openFrameAnimation,
  openPictureAction,
  type PictureAction,
} from '@/ui/panels/generate/open-generate-panel'
import {
  canHoldSubtitles,
  EmbeddedSubtitlePickerStore,
  extractEmbeddedSubtitles,
} from '@/ui/panels/media/embedded-subtitles'
import { traceWithNotice } from '@/ui/panels/media/trace-notice'
import { openSpeechDialog } from '@/ui/panels/speech/speech-dialog'
import { TranscriptionWorkStore } from '@/ui/panels/speech/transcription-work'
import { TrackingRows } from '@/ui/panels/tracking/tracking-rows'
import { clipHotkeys } from '../clip-hotkeys'
import { clearKeyframes, hasKeysBehindEnd, keyedPropertiesOf } from '../keyframes/clear-keyframes'
import { keyframePropertyLabel } from '../keyframes/property-labels'
import { BeatRows } from '../markers/beat-rows'
import { MenuRow } from '../menu-row'
import { clipNeighbours } from './clip-neighbours'
import { clipGroup } from './clip-press'
import {
  addCrossfade,
  addCrossfades,
  crossfadesBetween,
  findCrossfade,
  openTransitionDialog,
} from './cut-crossfade'
import { convertClipToShapes, hasStrokeAlone, outlineClipStroke } from './shape-commands'
import { SpeechRemovalStore } from './speech-removal-store'
import { SubjectRow } from './subject-row'

const CLIP_ACTIONS: readonly PictureAction[] = ['animate', 'edit']

export interface ClipMenuRequest {
  itemId: string
  at: Point
  closerEdge: 'left' | 'right'
}

interface MenuEntry {
  text: TextIn<'timeline.contextMenu'>
  hotkey?: HotkeyCommand
  isShown?: boolean
  isBusy?: boolean
  /** Without it the row is not shown. */
  run: (() => void) | null | undefined
}

/** Settles what the rows act on: the selection that holds the clip, a pair with the one selected clip, or the clip. */
export function requestClipMenu(event: MouseEvent<HTMLElement>, item: TimelineItem): ClipMenuRequest {
  const { selectedItemIds, selectedItemIdSet, selectItems } = SelectionStore.getState()
  const group = clipGroup(item)
  if (!group.every((id) => selectedItemIdSet.has(id))) {
    const makesPair = selectedItemIds.length === 1 && group.length === 1
    selectItems(makesPair ? [...selectedItemIds, item.id] : group)
  }
  const { left, width } = event.currentTarget.getBoundingClientRect()
  return {
    itemId: item.id,
    at: { x: event.clientX, y: event.clientY },
    closerEdge: event.clientX < left + width / 2 ? 'left' : 'right',
  }
}

export function ClipContextMenu({ request, onClose }: { request: ClipMenuRequest; onClose(): void }) {
  const translateText = useTranslate()
  const item = ItemsStore.getState().itemById.get(request.itemId)
  const keyedProperties = item ? keyedPropertiesOf(item.id) : []
  if (!item) return null
  const sections = sectionsFor(item, request.closerEdge)
    .map((entries) => entries.filter(({ isShown = true, run }) => run && isShown))
    .filter((entries) => entries.length > 0)
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: what happens in the menu is no press on the lane behind it
    <div
      role="presentation"
      className="quobrix-clip-menu"
      onPointerDown={stop}
      onPointerMove={stop}
      onContextMenu={stop}
    >
      <ContextMenu at={request.at} onClose={onClose}>
        <SubjectRow />
        <GenerateRows item={item} />
        {sections.map((entries) => (
          <Fragment key={firstOf(entries).text}>
            {entries.map(
              ({ text, hotkey, isBusy, run }) =>
                run && (
                  <MenuRow
                    key={text}
                    label={translateText(`timeline.contextMenu.${text}`)}
                    hotkey={hotkey}
                    disabled={isBusy}
                    onSelect={run}
                  />
                ),
            )}
            <DropdownMenuSeparator />
          </Fragment>
        ))}
        <TrackingRows item={item} />
        <BeatRows item={item} />
        {keyedProperties.length > 0 && <KeyframeRows item={item} properties={keyedProperties} />}
        <MenuRow
          label={translateText('timeline.contextMenu.rippleDelete')}
          hotkey="RIPPLE_DELETE"
          variant="destructive"
          onSelect={() => clipHotkeys.RIPPLE_DELETE?.()}
        />
        <MenuRow
          label={translateText('common.delete')}
          hotkey="DELETE"
          variant="destructive"
          onSelect={() => clipHotkeys.DELETE?.()}
        />
      </ContextMenu>
    </div>
  )
}

/** What the hosted models can make of a picture. */
function GenerateRows({ item }: { item: TimelineItem }) {
  const translateText = useTranslate()
  const isAlone = SelectionStore.getState().selectedItemIds.every((id) => id === item.id)
  if (!hostedAccount() || !isAlone || (item.type !== 'image' && item.type !== 'video')) return null
  const { mediaId } = item
  return (
    <>
      {item.type === 'image' &&
        mediaId !== undefined &&
        CLIP_ACTIONS.map((action) => (
          <MenuRow
            key={action}
            label={translateText(`editor.generate.actions.${action}`)}
            onSelect={() => openPictureAction(action, mediaId)}
          />
        ))}
      <MenuRow
        label={translateText('editor.generate.actions.animateFrame')}
        onSelect={() => openFrameAnimation()}
      />
      <DropdownMenuSeparator />
    </>
  )
}

function KeyframeRows({ item, properties }: { item: TimelineItem; properties: readonly string[] }) {
  const translateText = useTranslate()
  return (
    <>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>
          {translateText('timeline.contextMenu.clearKeyframes')}
        </DropdownMenuSubTrigger>
        <DropdownMenuSubContent>
          <MenuRow
            label={translateText('timeline.contextMenu.clearAll')}
            hotkey="CLEAR_KEYFRAMES"
            onSelect={() => clearKeyframes([item.id])}
          />
          <DropdownMenuSeparator />
          {properties.map((property) => (
            <MenuRow
              key={property}
              label={keyframePropertyLabel(property)}
              onSelect={() => clearKeyframes([item.id], property)}
            />
          ))}
        </DropdownMenuSubContent>
      </DropdownMenuSub>
      {hasKeysBehindEnd(item) && (
        <MenuRow
          label={translateText('timeline.contextMenu.trimAnimation')}
          onSelect={() => trimAnimationToBounds(item.id)}
        />
      )}
      <DropdownMenuSeparator />
    </>
  )
}

function sectionsFor(item: TimelineItem, closerEdge: 'left' | 'right'): MenuEntry[][] {
  const { items, itemById } = ItemsStore.getState()
  const { selectedItemIds: ids } = SelectionStore.getState()
  const selected = ids.flatMap((id) => itemById.get(id) ?? [])
  const { grade, hasClipGrade, copyClipGrade, pasteClipGrade } = GradeClipboardStore.getState()
  const { leftNeighbor, rightNeighbor, hasJoinableLeft, hasJoinableRight } = clipNeighbours(item)
  const graded = selected.find(hasClipGrade)
  const spoken = soundingSpeechClips(selected).map(({ id }) => id)
  const canFadeLeft = leftNeighbor !== null && [leftNeighbor, item].every(isTransitionCapable)
  const canFadeRight = rightNeighbor !== null && [item, rightNeighbor].every(isTransitionCapable)
  const between = crossfadesBetween(ids)
  // The key takes one of both cuts, wherever the pointer is.
  const keyed = between.length === 0 && (canFadeLeft || canFadeRight) ? findCrossfade(ids) : undefined
  const { compositionId } = item
  const canReverse =
    (item.type === 'video' || item.type === 'audio' || item.type === 'model') && !hasTimeRemapKeys(item.id)
  return [
    [
      {
        text: 'groupLayers',
        hotkey: 'GROUP_LAYERS',
        isShown:
          selected.length > 0 && !selected.some(({ type }) => type === 'audio' || type === 'adjustment'),
        run: () => clipHotkeys.GROUP_LAYERS?.(),
      },
      {
        text: 'ungroupLayers',
        hotkey: 'UNGROUP_LAYERS',
        isShown: selected.some(isGroupController),
        run: () => clipHotkeys.UNGROUP_LAYERS?.(),
      },
    ],
    [
      { text: 'copyGrade', run: graded && (() => copyClipGrade(graded.id)) },
      {
        text: 'pasteGrade',
        isShown: grade !== null && selected.some(({ type }) => type !== 'audio'),
        run: () => pasteClipGrade(ids),
      },
      {
        text: 'exportGradeLut',
        isShown: hasClipGrade(item),
        run: () => void exportClipGradeLut(item.id, translate),
      },
    ],
    [
      {
        text: 'crossfadeWithPrevious',
        hotkey: keyed?.rightClipId === item.id ? 'ADD_CROSSFADE' : undefined,
        isShown: canFadeLeft && (closerEdge === 'left' || !canFadeRight),
        run: () => addCrossfade([item.id], 'left'),
      },
      {
        text: 'crossfadeWithNext',
        hotkey: keyed?.leftClipId === item.id ? 'ADD_CROSSFADE' : undefined,
        isShown: canFadeRight && (closerEdge === 'right' || !canFadeLeft),
        run: () => addCrossfade([item.id], 'right'),
      },
      {
        text: 'crossfadeSelected',
        hotkey: 'ADD_CROSSFADE',
        isShown: between.length > 0,
        run: () => addCrossfades(between),
      },
      {
        text: 'transitionSettings',
        isShown: canFadeLeft || canFadeRight || between.length > 0,
        run: () => openTransitionDialog(ids),
      },
    ],
    [
      {
        text: 'joinWithPrevious',
        isShown: hasJoinableLeft && (closerEdge === 'left' || !hasJoinableRight),
        run: leftNeighbor && (() => tellRefusal(joinItems([leftNeighbor.id, item.id]))),
      },
      {
        text: 'joinWithNext',
        isShown: hasJoinableRight && (closerEdge === 'right' || !hasJoinableLeft),
        run: rightNeighbor && (() => tellRefusal(joinItems([item.id, rightNeighbor.id]))),
      },
      {
        text: 'joinSelected',
        hotkey: 'JOIN_CLIPS',
        isShown: canJoin(selected),
        run: () => tellRefusal(joinItems(ids)),
      },
    ],
    [
      {
        text: 'linkClips',
        hotkey: 'LINK_AUDIO_VIDEO',
        isShown: canLinkItems(items, ids),
        run: () => tellRefusal(linkItems(ids)),
      },
      {
        text: 'unlinkClips',
        hotkey: 'UNLINK_AUDIO_VIDEO',
        isShown: ids.some((id) => linkedGroupMembers(items, id).length > 1),
        run: () => tellRefusal(unlinkItems(ids)),
      },
    ],
    [
      {
        text: 'generateAudioFromText',
        isShown: item.type === 'text' && item.text.trim() !== '',
        run: () => openSpeechDialog(item),
      },
      {
        text: item.isReversed ? 'unreverse' : 'reverse',
        isShown: canReverse,
        run: () => requestReverseItems([item.id]),
      },
      {
        text: 'insertFreezeFrame',
        hotkey: 'INSERT_FREEZE_FRAME',
        isShown: canFreezeAt(item, PlaybackStore.getState().currentFrame),
        run: () => clipHotkeys.INSERT_FREEZE_FRAME?.(),
      },
      {
        text: 'removeSilence',
        isShown: spoken.length > 0,
        run: () => SpeechRemovalStore.getState().open({ kind: 'silence', itemIds: spoken }),
      },
      {
        text: 'removeFillerWords',
        isShown: spoken.length > 0,
        run: () => SpeechRemovalStore.getState().open({ kind: 'fillers', itemIds: spoken }),
      },
      captionsEntry(item, spoken),
      subtitlesEntry(item),
      {
        text: 'consolidateCaptionsToSegment',
        isShown: subtitlesOver(item, items).length > 1,
        run: () => consolidateCaptions(item.id),
      },
    ],
    shapeEntries(item, selected.length === 1),
    [
      {
        text: 'openCompoundClip',
        run: compositionId
          ? () => CompositionNavigationStore.getState().enterComposition(compositionId)
          : null,
      },
      {
        text: 'dissolveCompoundClip',
        isShown: item.type === 'composition',
        run: () => requestDissolve(item.id),
      },
      {
        text: 'createCompoundClip',
        isShown: selected.length > 0,
        run: () => requestCompoundClip(ids),
      },
    ],
  ]
}

/** What turns one layer into others that can be edited piece by piece. */
function shapeEntries(item: TimelineItem, isAlone: boolean): MenuEntry[] {
  const isTraceable = item.type === 'image' && isTraceablePicture(item.mediaId)
  const entry = (text: MenuEntry['text'], run: () => Promise<void>) => ({
    text,
    isShown: isAlone,
    run: () => void run(),
  })
  return [
    ...(canConvertToShapes(item) ? [entry('convertToShapes', () => convertClipToShapes(item))] : []),
    ...(hasStrokeAlone(item) ? [entry('outlineStroke', () => outlineClipStroke(item))] : []),
    ...(isTraceable ? [entry('traceIntoLayers', () => traceWithNotice({ itemId: item.id }))] : []),
  ]
}

function captionsEntry(item: TimelineItem, spoken: readonly string[]): MenuEntry {
  const { running, open } = TranscriptionWorkStore.getState()
  const hasCaptions = captionItemOf(ItemsStore.getState().items, item.id) !== null
  const text = hasCaptions ? 'regenerateCaptions' : 'generateCaptions'
  return {
    text: running ? 'updatingCaptions' : text,
    isShown: spoken.length > 0,
    isBusy: running !== null,
    run: () => open({ clipIds: spoken }),
  }
}

/** What a film brought along in its file. */
function subtitlesEntry({ mediaId = '' }: TimelineItem): MenuEntry {
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  return {
    text: 'extractEmbeddedSubtitles',
    isBusy: EmbeddedSubtitlePickerStore.getState().extractingId === mediaId,
    run: media && canHoldSubtitles(media) ? () => void extractEmbeddedSubtitles(media) : null,
  }
}

function canJoin(selected: readonly TimelineItem[]): boolean {
  const { fps } = useTimelineStore.getState()
  const pieces = selected.toSorted((a, b) => a.from - b.from)
  return (
    pieces.length > 1 &&
    pieces.every((piece, at) => at === 0 || areContiguousPieces(pieces[at - 1]!, piece, fps))
  )
}

function stop(event: SyntheticEvent): void {
  event.stopPropagation()
}
