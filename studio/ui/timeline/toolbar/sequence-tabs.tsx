/*
 * Runs the strip of sequence tabs: opening, creating, renaming, closing and reordering them by
 * pointer or keyboard. Which tabs exist and which is active come from stores; the component itself
 * holds just the rename, the menu and whether a press became a drag. Opening, creating and
 * duplicating wait for `confirmLeave` before they change anything. Closing and moving both end in
 * `setSequenceTabs`, which writes the new order as one history command.
 */
import type { StepName } from '@/document/core/history-labels'
import './sequence-tabs.css'
import { Plus } from 'lucide'
import { type KeyboardEvent, type MouseEvent, type PointerEvent, useRef, useState } from 'react'
import type { Point } from '@/base/geometry'
import { parentOf } from '@/base/known-elements'
import { drawLater } from '@/base/late-views'
import { startPointerDrag } from '@/base/pointer-drag'
import { useStore } from '@/base/use-store'
import { createSequence, duplicateSequence, renameCompoundClip } from '@/document/compositions/compositions'
import { CompositionsStore } from '@/document/core/compositions-store'
import { runHistoryCommand } from '@/document/core/history'
import { CompositionNavigationStore, TopLevelSequencesStore } from '@/document/core/navigation-store'
import { ContextMenu, DropdownMenuSeparator } from '@/ui/kit/dropdown-menu'
import { attachFadingStrip } from '@/ui/kit/fading-strip'
import { createIcon } from '@/ui/kit/icon'
import { TabOwner } from '@/ui/kit/tab-owner'
import { useTranslate } from '@/ui/kit/use-translate'
import { confirmLeave } from '@/ui/shell/home/leave-blockers'
import { afterMenu } from '../after-menu'
import { MenuRow } from '../menu-row'
import { SequenceTab, sequenceTabId } from './sequence-tab'

interface SequenceMenuRowsProps {
  /** Null is the main timeline, which keeps its name and its tab. */
  sequenceId: string | null
  onRename(sequenceId: string): void
}

const AddIcon = createIcon(Plus, 'NewSequenceIcon')
/**
 * A shorter movement still counts as a click: 3 px selects the tab, 4 px starts moving it.
 */
const DRAG_THRESHOLD_PX = 4

/** The main timeline's tab, then one for each sequence that stands beside it. */
export function SequenceTabs() {
  const translate = useTranslate()
  const sequenceIds = useStore(TopLevelSequencesStore, (state) => state.topLevelSequenceIds)
  const compositionById = useStore(CompositionsStore, (state) => state.compositionById)
  // The first breadcrumb is the sequence at the bottom of the path, so its tab stays active while
  // a compound clip inside it is open. No breadcrumb gives null, the main timeline.
  const activeId = useStore(
    CompositionNavigationStore,
    (state) => state.breadcrumbs[0]?.compositionId ?? null,
  )
  // Null means that no tab is being renamed. Setting it to the main timeline's id, which is null
  // too, therefore starts nothing.
  const [renamingId, setRenamingId] = useState<string | null>(null)
  const [menu, setMenu] = useState<{ at: Point; sequenceId: string | null } | null>(null)
  const strip = useRef<HTMLDivElement>(null)
  /** The click that ends a drag selects nothing. */
  const hasDragged = useRef(false)
  // An id whose composition is not in the store gets no tab. The main timeline's null always comes
  // first, so the list is never empty and the modulo in `takeKey` is well defined.
  const tabIds = [null, ...sequenceIds.filter((id) => compositionById.has(id))]
  const newLabel = translate('timeline.sequences.add')

  const press = (event: PointerEvent<HTMLElement>, id: string | null) => {
    // Reset on each press, before the early return, or the click after an earlier drag would still
    // be ignored. The main tab stays in place, and a tab being renamed must leave the pointer to
    // its text field.
    hasDragged.current = false
    if (event.button !== 0 || id === null || id === renamingId) return
    startTabDrag(event, id, () => {
      hasDragged.current = true
    })
  }
  const select = (id: string | null) => {
    if (!hasDragged.current) openSequence(id)
  }
  const openMenu = (event: MouseEvent<HTMLElement>, sequenceId: string | null) => {
    event.preventDefault()
    setMenu({ at: { x: event.clientX, y: event.clientY }, sequenceId })
  }
  const takeKey = (event: KeyboardEvent<HTMLElement>, id: string | null) => {
    const at = tabIds.indexOf(id)
    // Positions may lie one outside the list and are wrapped below. With 4 tabs, End gives -1 and
    // lands on 3, and ArrowRight on the last gives 4 and lands on 0. Other keys give undefined,
    // which is tested for explicitly because 0 is a valid target.
    const target = { ArrowRight: at + 1, ArrowLeft: at - 1, Home: 0, End: -1 }[event.key]
    if (target !== undefined) {
      const index = (target + tabIds.length) % tabIds.length
      openSequence(tabIds[index] ?? null)
      // Tab elements stand in the order of `tabIds`, so the same index finds both. Focus moves at
      // once, without waiting for `openSequence`.
      strip.current?.querySelectorAll<HTMLElement>('[role="tab"]')[index]?.focus()
    } else if (event.key === 'Enter' || event.key === ' ') select(id)
    else if (event.key === 'F2') setRenamingId(id)
    else return
    // Reached just for keys handled above; the others have returned and go on to further
    // listeners.
    event.preventDefault()
    event.stopPropagation()
  }
  const add = async () => {
    if (await confirmLeave('sequence')) createSequence()
  }

  return (
    <div className="quobrix-sequence-strip">
      <div
        ref={(element) => {
          strip.current = element
          // React treats a function returned from a ref callback as its cleanup, so the result of
          // attaching the strip must be returned.
          return element ? attachFadingStrip(element) : undefined
        }}
        className="quobrix-sequence-tabs quobrix-tab-scroller"
      >
        <TabOwner label={translate('timeline.sequences.label')} tabIds={tabIds.map(sequenceTabId)} />
        {tabIds.map((id) => (
          <SequenceTab
            key={id ?? 'main'}
            sequenceId={id}
            label={id === null ? translate('timeline.sequences.main') : (compositionById.get(id)?.name ?? '')}
            isActive={id === activeId}
            isRenaming={id !== null && id === renamingId}
            onPress={press}
            onSelect={select}
            onKeyDown={takeKey}
            onOpenMenu={openMenu}
            onStartRenaming={setRenamingId}
            onRename={renameSequence}
            onEndRenaming={() => setRenamingId(null)}
            onClose={closeSequence}
          />
        ))}
      </div>
      <button
        type="button"
        className="quobrix-sequence-new"
        aria-label={newLabel}
        data-tooltip={newLabel}
        onClick={add}
      >
        <AddIcon size={14} />
      </button>
      <ContextMenu at={menu?.at ?? null} onClose={() => setMenu(null)}>
        {menu && (
          <SequenceMenuRows
            sequenceId={menu.sequenceId}
            onRename={(id) => afterMenu(() => setRenamingId(id))}
          />
        )}
      </ContextMenu>
    </div>
  )
}

/** The tab goes with the pointer; released, it takes the place of the tab that it lies on. */
function startTabDrag(press: PointerEvent<HTMLElement>, id: string, onDragged: () => void): void {
  // Read now, because React sets `currentTarget` only while the handler runs and the drag goes on
  // after it.
  const tab = press.currentTarget
  // Middles are measured once, before the tab is shifted, since a bounding box includes the
  // translation. The main tab is left out, so a count of 0 means the place right after it.
  const others = Array.from(
    parentOf(tab).querySelectorAll<HTMLElement>('[data-main="false"]'),
    (element) => ({ element, middle: middleOf(element) }),
  ).filter(({ element }) => element !== tab)
  const start = middleOf(tab)
  let distance = 0
  let isMoving = false
  startPointerDrag(press, {
    move({ clientX }) {
      distance = clientX - press.clientX
      // Stays true once set, so moving back towards the start does not turn the drag into a click
      // again.
      isMoving ||= Math.abs(distance) >= DRAG_THRESHOLD_PX
      if (!isMoving) return
      onDragged()
      tab.dataset.dragging = 'true'
      tab.style.translate = `${distance}px`
    },
    end() {
      if (!isMoving) return
      // A pixel further, so that a tab counts as passed when both middles meet.
      const place = start + distance + Math.sign(distance)
      // The place is the number of other tabs whose middle has been passed. With middles A 150, B
      // 250 and C 350, dragging A by 100 gives 251, which passes B, so A lands at 1: B, A, C.
      // Dragging it by 99 gives 250, passes none and leaves the order alone.
      moveSequenceTab(id, others.filter(({ middle }) => middle < place).length)
    },
    leave() {
      // Takes back what `move` put on the element, so the tab is drawn where the list places it.
      delete tab.dataset.dragging
      tab.style.translate = ''
    },
  })
}

function middleOf(element: HTMLElement): number {
  const { left, width } = element.getBoundingClientRect()
  return left + width / 2
}

/** What a secondary click on a sequence's tab offers. */
function SequenceMenuRows({ sequenceId, onRename }: SequenceMenuRowsProps) {
  const translate = useTranslate()
  const duplicate = async () => {
    // The question comes before `drawLater`, so a declined one schedules nothing.
    if (await confirmLeave('sequence')) drawLater(() => duplicateSequence(sequenceId))
  }
  return (
    <>
      {sequenceId !== null && (
        <MenuRow label={translate('timeline.sequences.rename')} onSelect={() => onRename(sequenceId)} />
      )}
      <MenuRow label={translate('timeline.sequences.duplicate')} onSelect={duplicate} />
      {sequenceId !== null && (
        <>
          <DropdownMenuSeparator />
          <MenuRow
            label={translate('timeline.sequences.closeTab')}
            onSelect={() => closeSequence(sequenceId)}
          />
        </>
      )}
    </>
  )
}

/** Null is the main timeline. Asks first when that would break off running work. */
async function openSequence(id: string | null): Promise<void> {
  const { activeCompositionId, switchToSequence } = CompositionNavigationStore.getState()
  // Compares with the active composition, not the first breadcrumb, so pressing a tab marked
  // active still switches when another composition is the active one. If it is already open, no
  // question is asked.
  if (id !== activeCompositionId && (await confirmLeave('sequence'))) switchToSequence(id)
}

function renameSequence(id: string, name: string): void {
  renameCompoundClip(id, name)
}

/** Takes the tab away; the sequence stays in the project. Its neighbour opens in its place. */
async function closeSequence(id: string): Promise<void> {
  const { topLevelSequenceIds } = TopLevelSequencesStore.getState()
  const at = topLevelSequenceIds.indexOf(id)
  if (at < 0) return
  const isOpen = CompositionNavigationStore.getState().breadcrumbs[0]?.compositionId === id
  if (isOpen) {
    // The right neighbour is preferred, then the left, then the main timeline. From A, B, C,
    // closing B opens C and closing C opens B; closing a lone sequence opens main.
    await openSequence(topLevelSequenceIds[at + 1] ?? topLevelSequenceIds[at - 1] ?? null)
    // `openSequence` returns nothing about the answer, so the store is read again. If the sequence
    // is still open the switch was declined, and its tab must stay.
    if (CompositionNavigationStore.getState().breadcrumbs[0]?.compositionId === id) return
  }
  // The change is a function of the list, so it applies to the ids as they are after the wait, not
  // to those read at the start.
  setSequenceTabs('CLOSE_SEQUENCE', (ids) => ids.filter((other) => other !== id))
}

/** `place` counts among the tabs beside the main one, as they stand without the moved one. */
function moveSequenceTab(id: string, place: number): void {
  // Removing first makes `place` fit: moving A to 1 in A, B, C inserts it into B, C and gives B,
  // A, C.
  setSequenceTabs('MOVE_SEQUENCE_TAB', (ids) => ids.filter((other) => other !== id).toSpliced(place, 0, id))
}

function setSequenceTabs(name: StepName, change: (ids: string[]) => string[]): void {
  const { topLevelSequenceIds, setTopLevelSequenceIds } = TopLevelSequencesStore.getState()
  const next = change(topLevelSequenceIds)
  // An unchanged order, such as a tab dropped back where it was, adds no history step.
  if (next.join() === topLevelSequenceIds.join()) return
  runHistoryCommand(name, () => setTopLevelSequenceIds(next))
}
