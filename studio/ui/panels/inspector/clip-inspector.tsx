/*
 * Shows the properties of the selected clips, or of the selected transitions when no clip is
 * selected, or a note when there is neither. Selected ids are resolved to items, and `Sections`
 * sorts those into groups so that a section appears only when its group has something in it. The
 * transform, text and caption parts are drawn first, while the longer list below them may follow
 * in a deferred render. A window-wide pointer listener takes focus out of the panel before a press
 * elsewhere can change the selection.
 */
import { Ellipsis } from 'lucide'
import { memo, type RefObject, useDeferredValue, useEffect, useMemo, useRef } from 'react'
import { onlyOf } from '@/base/list-entries'
import { useStore } from '@/base/use-store'
import { ItemsStore } from '@/document/core/items-store'
import { pressedOfLinked } from '@/document/core/linked-clips'
import { isTrackLocked } from '@/document/core/open-timeline'
import { SelectionStore } from '@/document/core/selection-store'
import type { CaptionItem, ItemType, TextItem, TimelineItem } from '@/document/records'
import { fadeItemTypes } from '@/document/values/fades'
import { IconButton } from '@/ui/kit/button'
import { ButtonMenu } from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { CaptionEditor } from '../captions/caption-editor'
import { ColorGradePane } from '../color/color-grade-pane'
import { takesEffects } from '../library/add-effects'
import { ControlOverrides } from '../text/control-overrides'
import { TextDetails } from '../text/text-details'
import { TransitionPanel } from '../transition/transition-panel'
import { AgentSection } from './agent-section'
import { AudioEffectsSection } from './audio-effects-section'
import { AudioEqPanel } from './audio-eq-panel'
import { BehavioursSection } from './behaviours-section'
import { ClipEffects } from './clip-effects'
import { idsOf } from './clip-ids'
import './clip-inspector.css'
import { CropSection } from './crop-section'
import { FadesSection } from './fades-section'
import { KindSections, LinkSections, SpaceAndStyleSections } from './layer-sections'
import { LayoutSection } from './layout-section'
import { LateMoment, MANY_CLIPS, useClipsInTurn } from './live-values'
import { KeyingItems, usePropertyMenu } from './property-menu'
import { propertiesSidebarTitle } from './selection-title'
import { SoundSection, soundItemsOf } from './sound-section'
import { playsSource, SpeedSection } from './speed-section'
import { TextSection } from './text-section'
import { TransformSection } from './transform-section'

const MoreIcon = createIcon(Ellipsis, 'MoreIcon')

/** Models, cameras and lights show their own sections. */
const VISUAL_TYPES: ReadonlySet<ItemType> = new Set([
  'video',
  'image',
  'text',
  'shape',
  'adjustment',
  'composition',
  'subtitle',
  'lottie',
  'graphic',
  'controller',
])

/** The properties of what is selected on the timeline. */
export function ClipInspector() {
  const translate = useTranslate()
  // The checks for emptiness below go by the items that `useClipsInTurn` hands back, not by the
  // raw selection. `moment` comes from the same call and is passed down through `LateMoment`.
  const { items, moment } = useClipsInTurn(useSelectedItems())
  const panel = useRef<HTMLElement>(null)
  // Stands above the early returns because hooks must run in the same order on each render. When
  // nothing is selected no element holds the ref, so the listener finds nothing to blur.
  useCommitBeforePress(panel)
  const transitionIds = useStore(SelectionStore, (state) => state.selectedTransitionIds)
  // Clips win over transitions: with one of each selected, the clip sections are shown.
  if (items.length === 0 && transitionIds.length > 0) {
    return <TransitionPanel ref={panel} transitionIds={transitionIds} />
  }
  if (items.length === 0) {
    return (
      <section className="quobrix-inspector" aria-label={translate('editor.shell.inspector')}>
        <p className="quobrix-inspector-note">{translate('editor.inspector.nothingSelected')}</p>
      </section>
    )
  }
  return (
    <LateMoment value={moment}>
      <InspectedClips panel={panel} items={items} />
    </LateMoment>
  )
}

interface InspectedClipsProps {
  /**
   * Created by `ClipInspector`, whose pointer listener reads it; it has to be on the outermost
   * element so that each field counts as inside.
   */
  panel: RefObject<HTMLElement | null>
  items: readonly TimelineItem[]
}

/**
 * `memo` compares `panel` and `items` by identity, so a render of the parent that brings the same
 * array does not redraw the sections.
 */
const InspectedClips = memo(({ panel, items }: InspectedClipsProps) => {
  const translate = useTranslate()
  const { openMenu, menu } = usePropertyMenu(items)
  // False in the first render and true in the deferred one right after it. It then stays true
  // while this component is mounted, so moving from one clip to another does not count as opening
  // the panel again.
  const isOpened = useDeferredValue(true, false)
  // Clips are looked at one by one only when some track is locked. A single clip on a locked track
  // is enough to make the whole body inert, since an edit would reach all the selected clips; the
  // header stays outside the inert part.
  const isLocked = useStore(ItemsStore, ({ tracks }) =>
    tracks.some((track) => track.locked) ? items.some(({ trackId }) => isTrackLocked(trackId)) : false,
  )
  return (
    <section ref={panel} className="quobrix-inspector" aria-label={translate('editor.shell.inspector')}>
      <InspectorHeader items={items} />
      {isLocked && <p className="quobrix-inspector-note">{translate('editor.inspector.locked')}</p>}
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the rows inside are the controls. */}
      <div className="quobrix-inspector-body" inert={isLocked} onContextMenu={openMenu}>
        <Sections
          key={idsOf(items).join(' ')}
          items={items}
          isAtOnce={isOpened && items.length < MANY_CLIPS}
        />
      </div>
      {menu}
    </section>
  )
})

interface SectionsProps {
  items: readonly TimelineItem[]
  /** Else the lower ones come a moment after the first: when the panel opens, and of many clips. */
  isAtOnce: boolean
}

/**
 * `InspectedClips` keys this by the joined clip ids, so another selection mounts it afresh: state
 * held in the sections does not carry over to other clips, and the deferred value below starts
 * again from `isAtOnce`.
 */
function Sections({ items, isAtOnce }: SectionsProps) {
  // Two lists feed the sections. Captions, playing clips and sounds are picked from the whole
  // selection, the other groups from what `pressedOfLinked` returns for it. Swapping the lists
  // would change which of several linked clips a section edits.
  const layers = useMemo(() => pressedOfLinked(items), [items])
  const layer = onlyOf(layers)
  // Groups overlap on purpose: a video can be visual, croppable and effectable at once. Memoised
  // so that the arrays keep their identity until the selection's items change.
  const groups = useMemo(() => {
    const of = (belongs: (item: TimelineItem) => boolean) => layers.filter(belongs)
    return {
      visual: of(({ type }) => VISUAL_TYPES.has(type)),
      texts: of(({ type }) => type === 'text') as TextItem[],
      captions: items.filter(({ type }) => type === 'subtitle') as CaptionItem[],
      croppable: of(({ type }) => type === 'video' || type === 'composition'),
      fading: of(({ type }) => fadeItemTypes.has(type)),
      playing: items.filter(playsSource),
      sounds: soundItemsOf(items),
      effectable: of(takesEffects),
    }
  }, [items, layers])
  const sound = onlyOf(groups.sounds)
  // With `isAtOnce` true this is true from the first render. Otherwise the first render leaves out
  // the sections below and a deferred one adds them, so the upper sections need not wait for the
  // rest.
  const areAllShown = useDeferredValue(true, isAtOnce)
  return (
    <>
      {groups.captions.length > 0 && <CaptionEditor captions={groups.captions} />}
      {groups.visual.length > 0 && <TransformSection items={groups.visual} />}
      {groups.texts.length > 0 && <TextSection items={groups.texts} />}
      {areAllShown && (
        <>
          {groups.texts.length > 0 && <TextDetails items={groups.texts} />}
          {layer?.type === 'composition' && <ControlOverrides item={layer} />}
          <KindSections items={layers} />
          {groups.sounds.length > 0 && <SoundSection items={groups.sounds} />}
          {groups.sounds.length > 0 && <AudioEqPanel items={groups.sounds} />}
          {sound && <AudioEffectsSection item={sound} />}
          {groups.visual.length > 0 && <LayoutSection items={groups.visual} />}
          <SpaceAndStyleSections items={layers} />
          {groups.croppable.length > 0 && <CropSection items={groups.croppable} />}
          {groups.fading.length > 0 && <FadesSection items={groups.fading} />}
          {groups.playing.length > 0 && <SpeedSection items={groups.playing} />}
          {layer && groups.effectable.length > 0 && <ColorGradePane layout="sidebar" />}
          {groups.effectable.length > 0 && <ClipEffects items={groups.effectable} />}
          {layer && groups.visual.length > 0 && <BehavioursSection item={layer} />}
          <LinkSections items={layers} />
          <AgentSection items={items} layer={layer} />
        </>
      )}
    </>
  )
}

function InspectorHeader({ items }: { items: readonly TimelineItem[] }) {
  const translate = useTranslate()
  // The `!` relies on `items` not being empty, which holds because `ClipInspector` returns earlier
  // in that case. The longer title becomes a tooltip only where it differs from the text shown.
  const { text, title, kind } = propertiesSidebarTitle(items, translate)!
  return (
    <header>
      <h2 dir="auto" data-tooltip={title === text ? '' : title}>
        {text}
      </h2>
      {kind && <span>{kind}</span>}
      <ButtonMenu
        button={<IconButton icon={MoreIcon} label={translate('editor.inspector.keying')} />}
        align="end"
      >
        <KeyingItems items={items} />
      </ButtonMenu>
    </header>
  )
}

/**
 * Keeps the order of the selection and drops ids that no longer have an item: ids `a, b` with `b`
 * deleted give just `a`. The array is rebuilt only when the selection or the item map changes.
 */
function useSelectedItems(): readonly TimelineItem[] {
  const selectedIds = useStore(SelectionStore, (state) => state.selectedItemIds)
  const itemById = useStore(ItemsStore, (state) => state.itemById)
  return useMemo(() => selectedIds.flatMap((id) => itemById.get(id) ?? []), [selectedIds, itemById])
}

/** A press elsewhere may select another clip: what is being typed belongs to the one before. */
function useCommitBeforePress(panel: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    // Blurs only when focus is inside the panel and the press is outside it; a press within the
    // panel is left to the browser's own focus handling. The ref is read at the time of the press,
    // so the listener follows whichever panel is mounted then.
    const leaveField = ({ target }: PointerEvent) => {
      const { activeElement } = document
      const isInside = (element: EventTarget | null) => panel.current?.contains(element as Node | null)
      if (isInside(activeElement) && !isInside(target)) (activeElement as HTMLElement).blur()
    }
    // Capture on the window runs before the handlers of the pressed element, so the field loses
    // focus while its own clip is still the selected one. Removal has to pass the same capture
    // flag, or the listener would stay.
    window.addEventListener('pointerdown', leaveField, { capture: true })
    return () => window.removeEventListener('pointerdown', leaveField, { capture: true })
  }, [panel])
}
