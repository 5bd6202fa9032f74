/*
 * Builds the context menu of a timeline clip and runs what its rows stand for. requestClipMenu
 * comes first: it settles the selection and notes the place and the closer edge of the press.
 * ClipContextMenu takes that request, reads the stores through getState while it renders, and lays
 * out the sections that sectionsFor returns between rows of its own. Some rows act on the whole
 * selection and others on the pressed clip alone, which is why the selection must be settled
 * before the menu is rendered.
 */
import { Fragment, type MouseEvent, type SyntheticEvent } from 'react'
import type { Point } from '@/base/geometry'
import type { HotkeyCommand } from '@/base/hotkeys'
import { firstOf } from '@/base/known-entries'
import { runAfterClosing } from '@/base/late-views'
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
import { canLinkItems } from '@/editing/clips/links'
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
import { SceneRows } from '@/ui/panels/tracking/scene-rows'
import { TrackingRows } from '@/ui/panels/tracking/tracking-rows'
import { clipHotkeys } from '../clip-hotkeys'
import type { CommandWords } from '../hotkey-text'
import { clearKeyframes, hasKeysBehindEnd, keyedPropertiesOf } from '../keyframes/clear-keyframes'
import { keyframePropertyLabel } from '../keyframes/property-labels'
import { BeatRows } from '../markers/beat-rows'
import { MenuRow } from '../menu-row'
import { clipNeighbours } from './clip-neighbours'
import { clipGroup, withLinked } from './clip-press'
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

/**
 * Offered for images that have a media id, as each action is opened with that id.
 */
const CLIP_ACTIONS: readonly PictureAction[] = ['animate', 'edit']

export interface ClipMenuRequest {
  itemId: string
  at: Point
  /**
   * The half of the clip that was pressed; it decides between the previous and the next clip where
   * both would do for a crossfade or a join.
   */
  closerEdge: 'left' | 'right'
}

/**
 * A row before it is drawn. Its words go on to MenuRow, and its label or hotkey also serves as the
 * React key.
 */
type MenuEntry = CommandWords & {
  /**
   * Counts as true when left out.
   */
  isShown?: boolean
  /**
   * Keeps the row in the menu but disables it, for work that is still running.
   */
  isBusy?: boolean
  /** Without it the row is not shown. */
  run: (() => void) | null | undefined
}

/** Settles what the rows act on: the selection that holds the clip, a pair with the one selected clip, or the clip. */
export function requestClipMenu(event: MouseEvent<HTMLElement>, item: TimelineItem): ClipMenuRequest {
  // Three outcomes. If the clip and its group are all selected, the selection stays as it is. If
  // exactly one clip is selected and the pressed one has no group, both become the selection along
  // with what is linked to them, so that rows for two clips can appear. Otherwise the group
  // replaces the selection: with A and B selected, a press on C leaves just C's group.
  const { selectedItemIds, selectedItemIdSet, selectItems } = SelectionStore.getState()
  const group = clipGroup(item)
  if (!group.every((id) => selectedItemIdSet.has(id))) {
    const makesPair = selectedItemIds.length === 1 && group.length === 1
    selectItems(makesPair ? withLinked([...selectedItemIds, item.id]) : group)
  }
  // Measured on the element that carries the handler, not on the child under the pointer. For a
  // clip from 100 to 180 px the middle is 140: a press at 139 is closer to the left edge, one at
  // 140 counts as right.
  const { left, width } = event.currentTarget.getBoundingClientRect()
  return {
    itemId: item.id,
    at: { x: event.clientX, y: event.clientY },
    closerEdge: event.clientX < left + width / 2 ? 'left' : 'right',
  }
}

export function ClipContextMenu({ request, onClose }: { request: ClipMenuRequest; onClose(): void }) {
  // The request holds an id rather than the clip, so the clip is looked up afresh, and one that
  // has been deleted meanwhile yields no menu.
  const item = ItemsStore.getState().itemById.get(request.itemId)
  const keyedProperties = item ? keyedPropertiesOf(item.id) : []
  if (!item) return null
  // A row needs both a run and an isShown that is not false. Sections left without rows are
  // dropped as well, because each section draws a separator after itself, and because firstOf
  // below takes the section's key from its first entry.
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
          <Fragment key={keyOf(firstOf(entries))}>
            {entries.map(
              ({ run, isBusy, ...words }) =>
                run && (
                  <MenuRow
                    key={keyOf(words)}
                    {...words}
                    disabled={isBusy}
                    onSelect={() => runAfterClosing(run)}
                  />
                ),
            )}
            <DropdownMenuSeparator />
          </Fragment>
        ))}
        <TrackingRows item={item} />
        <SceneRows item={item} />
        <BeatRows item={item} />
        {keyedProperties.length > 0 && <KeyframeRows item={item} properties={keyedProperties} />}
        <MenuRow
          hotkey="RIPPLE_DELETE"
          variant="destructive"
          onSelect={() => clipHotkeys.RIPPLE_DELETE?.()}
        />
        <MenuRow hotkey="DELETE" variant="destructive" onSelect={() => clipHotkeys.DELETE?.()} />
      </ContextMenu>
    </div>
  )
}

/** What the hosted models can make of a picture. */
function GenerateRows({ item }: { item: TimelineItem }) {
  const translateText = useTranslate()
  // True when no other clip is selected; an empty selection passes too.
  const isAlone = SelectionStore.getState().selectedItemIds.every((id) => id === item.id)
  // Comes after the hook above, which must run at each render. Past this line the clip is an image
  // or a video and a hosted account exists.
  if (!hostedAccount() || !isAlone || (item.type !== 'image' && item.type !== 'video')) return null
  // Just the picture actions depend on it. The row for animating a frame is given nothing of the
  // clip, so it also stands for videos and for images without a media id.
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

/**
 * Clears keys of the pressed clip alone, even if more clips are selected: all its keys at once, or
 * those of one property. The row for trimming appears when keys lie behind the clip's end.
 */
function KeyframeRows({ item, properties }: { item: TimelineItem; properties: readonly string[] }) {
  const translateText = useTranslate()
  return (
    <>
      <DropdownMenuSub>
        <DropdownMenuSubTrigger>{translateText('hotkeys.commands.CLEAR_KEYFRAMES')}</DropdownMenuSubTrigger>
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

/**
 * Each inner list is one section of the menu. Conditions are worked out at the top, so the entries
 * below merely combine them; entries that do not apply are still returned and left for
 * ClipContextMenu to filter out.
 */
function sectionsFor(item: TimelineItem, closerEdge: 'left' | 'right'): MenuEntry[][] {
  const { items, itemById } = ItemsStore.getState()
  const { selectedItemIds: ids } = SelectionStore.getState()
  // An id whose clip no longer exists becomes an empty list and drops out, so this can be shorter
  // than ids.
  const selected = ids.flatMap((id) => itemById.get(id) ?? [])
  const { grade, hasClipGrade, copyClipGrade, pasteClipGrade } = GradeClipboardStore.getState()
  const { leftNeighbor, rightNeighbor, hasJoinableLeft, hasJoinableRight } = clipNeighbours(item)
  // The first selected clip with a grade is the one copied from, which need not be the pressed
  // clip. Without one, the run of the copy row is undefined and the row disappears.
  const graded = selected.find(hasClipGrade)
  // Taken from the whole selection. The rows for silence, filler words and captions all work on
  // these ids, and an empty list hides them.
  const spoken = soundingSpeechClips(selected).map(({ id }) => id)
  // Both clips at a cut must be able to take a transition. If both cuts of the clip qualify, the
  // sections below offer the one at the closer edge; if one does, it is offered wherever the press
  // was. The join rows choose by the same pattern.
  const canFadeLeft = leftNeighbor !== null && [leftNeighbor, item].every(isTransitionCapable)
  const canFadeRight = rightNeighbor !== null && [item, rightNeighbor].every(isTransitionCapable)
  // Crossfades that fit between the selected clips. If there are any, the hotkey belongs to their
  // row and is no longer shown on the rows for previous and next.
  const between = crossfadesBetween(ids)
  // The key takes one of both cuts, wherever the pointer is.
  const keyed = between.length === 0 && (canFadeLeft || canFadeRight) ? findCrossfade(ids) : undefined
  const { compositionId } = item
  // A clip with time remap keys cannot be reversed from here, whatever its type.
  const canReverse =
    (item.type === 'video' || item.type === 'audio' || item.type === 'model') && !hasTimeRemapKeys(item.id)
  // One audio or adjustment clip in the selection is enough to rule out grouping.
  const canGroup =
    selected.length > 0 && !selected.some(({ type }) => type === 'audio' || type === 'adjustment')
  // The spread list in the middle wraps each of its entries in a section of its own, so those rows
  // are parted by separators, unlike the rows that share a section.
  return [
    [
      { ...command('GROUP_LAYERS', canGroup), label: text('groupLayers') },
      command('UNGROUP_LAYERS', selected.some(isGroupController)),
    ],
    [
      { label: text('copyGrade'), run: graded && (() => copyClipGrade(graded.id)) },
      {
        label: text('pasteGrade'),
        isShown: grade !== null && selected.some(({ type }) => type !== 'audio'),
        // Hands over all selected ids, audio clips among them; the row needs just one clip of
        // another type to appear.
        run: () => pasteClipGrade(ids),
      },
      {
        label: text('exportGradeLut'),
        isShown: hasClipGrade(item),
        run: () => void exportClipGradeLut(item.id, translate),
      },
    ],
    [
      {
        label: text('crossfadeWithPrevious'),
        hotkey: keyed?.rightClipId === item.id ? 'ADD_CROSSFADE' : undefined,
        isShown: canFadeLeft && (closerEdge === 'left' || !canFadeRight),
        run: () => addCrossfade([item.id], 'left'),
      },
      {
        label: text('crossfadeWithNext'),
        hotkey: keyed?.leftClipId === item.id ? 'ADD_CROSSFADE' : undefined,
        isShown: canFadeRight && (closerEdge === 'right' || !canFadeLeft),
        run: () => addCrossfade([item.id], 'right'),
      },
      {
        label: text('crossfadeSelected'),
        hotkey: 'ADD_CROSSFADE',
        isShown: between.length > 0,
        // Uses the list found while the menu was built, not a new search at the moment of the
        // press.
        run: () => addCrossfades(between),
      },
      {
        label: text('transitionSettings'),
        isShown: canFadeLeft || canFadeRight || between.length > 0,
        run: () => openTransitionDialog(ids),
      },
    ],
    [
      {
        label: text('joinWithPrevious'),
        isShown: hasJoinableLeft && (closerEdge === 'left' || !hasJoinableRight),
        run: leftNeighbor && (() => tellRefusal(joinItems([leftNeighbor.id, item.id]))),
      },
      {
        label: text('joinWithNext'),
        isShown: hasJoinableRight && (closerEdge === 'right' || !hasJoinableLeft),
        run: rightNeighbor && (() => tellRefusal(joinItems([item.id, rightNeighbor.id]))),
      },
      {
        label: text('joinSelected'),
        hotkey: 'JOIN_CLIPS',
        isShown: canJoin(selected),
        // Passes the ids in the order of the selection, while canJoin judges a sorted copy.
        run: () => tellRefusal(joinItems(ids)),
      },
    ],
    [
      command('LINK_AUDIO_VIDEO', canLinkItems(items, ids)),
      command(
        'UNLINK_AUDIO_VIDEO',
        ids.some((id) => linkedGroupMembers(items, id).length > 1),
      ),
    ],
    ...[
      {
        label: text(item.isReversed ? 'unreverse' : 'reverse'),
        isShown: canReverse,
        // Reverses the pressed clip alone, even when several are selected.
        run: () => requestReverseItems([item.id]),
      },
      command('INSERT_FREEZE_FRAME', canFreezeAt(item, PlaybackStore.getState().currentFrame)),
      {
        label: text('removeSilence'),
        isShown: spoken.length > 0,
        // Opens the same store as the filler words row; kind tells the two apart.
        run: () => SpeechRemovalStore.getState().open({ kind: 'silence', itemIds: spoken }),
      },
      {
        label: text('removeFillerWords'),
        isShown: spoken.length > 0,
        run: () => SpeechRemovalStore.getState().open({ kind: 'fillers', itemIds: spoken }),
      },
      {
        label: text('generateAudioFromText'),
        isShown: item.type === 'text' && item.text.trim() !== '',
        // The clip itself goes to the dialog. A text of nothing but white space never gets this
        // far.
        run: () => openSpeechDialog(item),
      },
      captionsEntry(item, spoken),
      subtitlesEntry(item),
      {
        label: text('consolidateCaptionsToSegment'),
        isShown: subtitlesOver(item, items).length > 1,
        run: () => consolidateCaptions(item.id),
      },
    ].map((entry): MenuEntry[] => [entry]),
    shapeEntries(item, selected.length === 1),
    [
      {
        label: text('openCompoundClip'),
        run: compositionId
          ? () => CompositionNavigationStore.getState().enterComposition(compositionId)
          : null,
      },
      {
        label: text('dissolveCompoundClip'),
        isShown: item.type === 'composition',
        run: () => requestDissolve(item.id),
      },
      {
        label: text('createCompoundClip'),
        isShown: selected.length > 0,
        // Wraps the whole selection, whereas the two rows before it act on the compound clip that
        // was pressed.
        run: () => requestCompoundClip(ids),
      },
    ],
  ]
}

/**
 * Uses the plain translate function, not the hook, so that it can be called from helpers that are
 * no components.
 */
function text(name: TextIn<'timeline.contextMenu'>): string {
  return translate(`timeline.contextMenu.${name}`)
}

/** What the key does, under the same name. */
function command(hotkey: HotkeyCommand, isShown: boolean): MenuEntry {
  // The handler is looked up when the row is chosen, not when the menu is built. If none is
  // registered for the hotkey by then, the row does nothing.
  return { hotkey, isShown, run: () => clipHotkeys[hotkey]?.() }
}

/**
 * The label wins, as in the row for grouping, which has both. Rows of one section therefore need
 * different labels, or different hotkeys where they have no label.
 */
function keyOf({ label, hotkey }: CommandWords): string | undefined {
  return label ?? hotkey
}

/** What turns one layer into others that can be edited piece by piece. */
function shapeEntries(item: TimelineItem, isAlone: boolean): MenuEntry[] {
  const isTraceable = item.type === 'image' && isTraceablePicture(item.mediaId)
  // Gives the three rows the same condition and drops the promise, since run is expected to return
  // nothing.
  const entry = (name: Parameters<typeof text>[0], run: () => Promise<void>) => ({
    label: text(name),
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
  // Asks about the pressed clip alone, though the work itself covers all the speaking clips of the
  // selection.
  const hasCaptions = captionItemOf(ItemsStore.getState().items, item.id) !== null
  const name = hasCaptions ? 'regenerateCaptions' : 'generateCaptions'
  // While a transcription runs, for whichever clip, the row says so and is disabled. Otherwise it
  // offers to generate captions, or to generate them again if the pressed clip has some.
  return {
    label: text(running ? 'updatingCaptions' : name),
    isShown: spoken.length > 0,
    isBusy: running !== null,
    run: () => open({ clipIds: spoken }),
  }
}

/** What a film brought along in its file. */
function subtitlesEntry({ mediaId = '' }: TimelineItem): MenuEntry {
  // Media that is not in the library, or that cannot hold subtitles, leads to a null run and so to
  // no row. The row is busy just while this very media is being extracted.
  const media = MediaLibraryStore.getState().mediaById[mediaId]
  return {
    label: text('extractEmbeddedSubtitles'),
    isBusy: EmbeddedSubtitlePickerStore.getState().extractingId === mediaId,
    run: media && canHoldSubtitles(media) ? () => void extractEmbeddedSubtitles(media) : null,
  }
}

function canJoin(selected: readonly TimelineItem[]): boolean {
  const { fps } = useTimelineStore.getState()
  // toSorted makes a copy, so the order of the selection is left alone. Pieces must be compared in
  // timeline order, as each is checked against the one before it.
  const pieces = selected.toSorted((a, b) => a.from - b.from)
  // For three pieces this checks the first with the second and the second with the third; the
  // first passes by itself, having none before it. Fewer than two clips are never joinable.
  return (
    pieces.length > 1 &&
    pieces.every((piece, at) => at === 0 || areContiguousPieces(pieces[at - 1]!, piece, fps))
  )
}

function stop(event: SyntheticEvent): void {
  event.stopPropagation()
}
