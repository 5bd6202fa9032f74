/*
 * Draws the window's tab strip and runs what can be done with it: selecting, closing, reopening,
 * renaming and starting projects. useProjectTabs joins the route, the project list and the tab
 * store into one object, which the strip, the context menu and the desktop shortcuts all use. The
 * route decides which tab is active, so selecting means navigating. Leaving the active project
 * first goes through mayLeave, and a refusal stops the action before anything changes. The dialog
 * for that question is rendered here while a leave request is pending.
 */
import { useNavigate, useParams } from '@tanstack/react-router'
import { House, Plus, X } from 'lucide'
import { type KeyboardEvent, type MouseEvent, useEffect, useEffectEvent, useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import type { Point } from '@/base/geometry'
import { useElement } from '@/base/use-element'
import { useStore } from '@/base/use-store'
import type { ProjectSummary } from '@/storage/records'
import { useProjectList } from '@/storage/workspace/project-list'
import { Button } from '@/ui/kit/button'
import {
  ContextMenu,
  DropdownMenuItem,
  DropdownMenuSeparator,
  DropdownMenuShortcut,
} from '@/ui/kit/dropdown-menu'
import { attachFadingStrip } from '@/ui/kit/fading-strip'
import { createIcon, ProductMark } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { TabOwner } from '@/ui/kit/tab-owner'
import { useTranslate } from '@/ui/kit/use-translate'
import { afterMenu } from '@/ui/timeline/after-menu'
import { RenameField } from '@/ui/timeline/rename-field'
import { EditorReadyNotice } from './editor-ready-notice'
import { confirmLeave, LeaveRequestStore } from './leave-blockers'
import { useStartBlankProject } from './new-project'
import { changeProjectDetails } from './project-actions'
import { EditorStage } from './project-launch'
import { closeProjectTabs, neighbourTab, openProjectTab, ProjectTabsStore } from './project-tabs'
import type { TabKeyTexts, WindowTabs } from './tab-shortcuts'
import './app-title-bar.css'

const HomeIcon = createIcon(House, 'HomeIcon')
const NewIcon = createIcon(Plus, 'NewIcon')
const CloseIcon = createIcon(X, 'CloseIcon')

const LeaveConfirmDialog = lazyPart(async () => (await import('./leave-confirm-dialog')).default)

/** The top of the window: home, the open projects, and what the editor puts beside them. */
export function AppTitleBar() {
  const translate = useTranslate()
  const tabs = useProjectTabs()
  const { start, creating } = useStartBlankProject()
  const isAsked = useStore(LeaveRequestStore, (state) => state.request !== null)
  const strip = useElement<HTMLDivElement>()
  // One id for the whole strip, so at most one tab is being renamed at a time. Both a double click
  // on a tab and the context menu set it.
  const [renamedId, setRenamedId] = useState<string | null>(null)
  // Holds the pointer position and the project the menu was opened on, which need not be the
  // active one. Null means closed.
  const [menu, setMenu] = useState<{ at: Point; projectId: string } | null>(null)
  // What attachFadingStrip returns serves as the effect's cleanup.
  useEffect(() => attachFadingStrip(strip.current), [])

  const startNew = async () => {
    // The button is only marked with aria-disabled and still receives clicks, and the shortcuts
    // call this too, so the check for a creation under way has to be here. The question about
    // leaving comes before the new project is started.
    if (!creating && (await tabs.mayLeave())) await start()
  }
  // The shortcuts get the same select and close as the mouse, and so ask the same question before
  // leaving.
  const keys = useTabShortcuts({ ...tabs, startNew })

  return (
    <>
      <header
        className="quobrix-product quobrix-titlebar quobrix-window-header quobrix-window-leading"
        data-testid="app-title-bar"
      >
        <div className="quobrix-titlebar-menu">
          <div className="quobrix-titlebar-menu-host" />
          <span className="quobrix-titlebar-menu-placeholder">
            <ProductMark />
          </span>
        </div>
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the keys of its tabs */}
        <div
          ref={strip}
          className="quobrix-titlebar-tabs quobrix-tab-scroller"
          onKeyDown={moveFocusAlongTabs}
        >
          <TabOwner
            label={translate('projectTabs.label')}
            tabIds={['home', ...tabs.open.map(({ id }) => id)].map(tabElementId)}
          />
          <button
            type="button"
            id={tabElementId('home')}
            role="tab"
            className="quobrix-titlebar-tab quobrix-titlebar-home-tab"
            aria-selected={tabs.activeId === null}
            aria-label={translate('projectTabs.home')}
            tabIndex={tabs.activeId === null ? 0 : -1}
            data-active={tabs.activeId === null || undefined}
            data-tooltip={withKeys(translate('projectTabs.home'), keys?.home)}
            data-tooltip-side="bottom"
            onClick={() => tabs.select(null)}
          >
            <HomeIcon size={16} />
          </button>
          {tabs.open.map((project) => (
            <ProjectTab
              key={project.id}
              project={project}
              isActive={project.id === tabs.activeId}
              isOpening={project.id === tabs.openingId}
              isRenamed={project.id === renamedId}
              onRenaming={(isRenamed) => setRenamedId(isRenamed ? project.id : null)}
              onSelect={() => tabs.select(project.id)}
              onClose={() => tabs.close([project.id])}
              onMenu={(at) => setMenu({ at, projectId: project.id })}
            />
          ))}
        </div>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={translate('projectTabs.newProject')}
          data-tooltip={withKeys(translate('projectTabs.newProject'), keys?.new)}
          data-tooltip-side="bottom"
          aria-disabled={creating}
          onClick={startNew}
        >
          <NewIcon />
        </Button>
        <div className="quobrix-titlebar-drag-space" />
        <EditorReadyNotice surface="titlebar" />
        <div className="quobrix-titlebar-actions" />
      </header>
      <ContextMenu at={menu?.at ?? null} onClose={() => setMenu(null)}>
        {menu && (
          <ProjectTabMenu projectId={menu.projectId} tabs={tabs} keys={keys} onRename={setRenamedId} />
        )}
      </ContextMenu>
      {isAsked && <LeaveConfirmDialog />}
    </>
  )
}

interface ProjectTabProps {
  project: ProjectSummary
  isActive: boolean
  isOpening: boolean
  isRenamed: boolean
  /**
   * True starts the renaming, false ends it. The parent holds the state.
   */
  onRenaming(isRenamed: boolean): void
  onSelect(): void
  onClose(): void
  onMenu(at: Point): void
}

function ProjectTab(props: ProjectTabProps) {
  const { project, isActive, isOpening, isRenamed, onRenaming, onSelect, onClose, onMenu } = props
  const translate = useTranslate()
  const tab = useElement<HTMLDivElement>()
  useEffect(() => {
    // Brings the tab into view when it becomes active, for instance by a shortcut while it is
    // scrolled out of the strip. With 'nearest', a tab already in full view does not move.
    if (isActive) tab.current.scrollIntoView({ block: 'nearest', inline: 'nearest' })
  }, [isActive])
  const openMenu = (event: MouseEvent) => {
    // Keeps the browser's own context menu from opening over ours.
    event.preventDefault()
    onMenu({ x: event.clientX, y: event.clientY })
  }
  const closeByWheel = (event: MouseEvent) => {
    // The auxclick event also comes from other buttons, such as the right one that opens the menu.
    // Button 1 is the wheel, and only that closes the tab.
    if (event.button === 1) onClose()
  }
  return (
    <div
      ref={tab}
      className="quobrix-titlebar-tab"
      data-active={isActive || undefined}
      data-opening={isOpening || undefined}
    >
      <button
        type="button"
        id={tabElementId(project.id)}
        role="tab"
        aria-selected={isActive}
        tabIndex={isActive ? 0 : -1}
        hidden={isRenamed}
        onClick={onSelect}
        onDoubleClick={() => onRenaming(true)}
        onAuxClick={closeByWheel}
        onContextMenu={openMenu}
      >
        <bdi data-tooltip="" data-tooltip-side="bottom">
          {project.name}
        </bdi>
      </button>
      {isRenamed && (
        <RenameField
          name={project.name}
          label={translate('projectTabs.rename')}
          onRename={(name) => changeProjectDetails(project.id, { name })}
          onEnd={() => onRenaming(false)}
        />
      )}
      <button
        type="button"
        className="quobrix-titlebar-close"
        tabIndex={-1}
        aria-label={translate('projectTabs.closeTab')}
        onClick={onClose}
      >
        <CloseIcon size={12} />
      </button>
    </div>
  )
}

interface ProjectTabMenuProps {
  projectId: string
  tabs: ProjectTabs
  keys: TabKeyTexts | null
  onRename(projectId: string): void
}

function ProjectTabMenu({ projectId, tabs, keys, onRename }: ProjectTabMenuProps) {
  const translate = useTranslate()
  const ids = tabs.open.map(({ id }) => id)
  // For tabs A, B, C and the menu on B this is C alone. On the last tab it is empty, which
  // disables the item for closing to the right.
  const toTheRight = ids.slice(ids.indexOf(projectId) + 1)
  return (
    <>
      <DropdownMenuItem onSelect={() => afterMenu(() => onRename(projectId))}>
        {translate('projectTabs.rename')}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem onSelect={() => tabs.close([projectId])}>
        {translate('projectTabs.closeTab')}
        {keys && projectId === tabs.activeId && <DropdownMenuShortcut>{keys.close}</DropdownMenuShortcut>}
      </DropdownMenuItem>
      <DropdownMenuItem onSelect={() => tabs.close(ids.filter((id) => id !== projectId))}>
        {translate('projectTabs.closeOthers')}
      </DropdownMenuItem>
      <DropdownMenuItem disabled={toTheRight.length === 0} onSelect={() => tabs.close(toTheRight)}>
        {translate('projectTabs.closeRight')}
      </DropdownMenuItem>
      <DropdownMenuSeparator />
      <DropdownMenuItem disabled={tabs.lastClosedId === null} onSelect={() => tabs.select(tabs.lastClosedId)}>
        {translate('projectTabs.reopen')}
        {keys && <DropdownMenuShortcut>{keys.reopen}</DropdownMenuShortcut>}
      </DropdownMenuItem>
    </>
  )
}

type ProjectTabs = ReturnType<typeof useProjectTabs>

/**
 * Must be called within the router, since the active project comes from the route's parameters.
 * The methods it returns see the values of the render they were made in.
 */
function useProjectTabs() {
  const navigate = useNavigate()
  const activeId = useParams({ strict: false }).projectId ?? null
  const projects = useStore(useProjectList, (state) => state.projects)
  const { open, closed } = useStore(ProjectTabsStore, (state) => state)
  const openingId = useStore(EditorStage, (state) => state.projectId)
  const projectById = new Map(projects.map((project) => [project.id, project]))
  // Ids missing from the project list yield no tab, as flatMap drops the empty array. While the
  // list is still empty, no project tabs are shown, though the store keeps their ids.
  const shown = open.flatMap((id) => projectById.get(id) ?? [])
  const activeName = activeId && projectById.get(activeId)?.name

  useEffect(() => {
    // Whichever way a project came to be shown or launched, by a link or from home, it gets a tab.
    // The one being opened gets its tab before the route has reached it. Null ids are skipped.
    for (const id of [activeId, openingId]) if (id) openProjectTab(id)
  }, [activeId, openingId])

  useEffect(() => {
    // On home, or while the project's name is not known yet, the title is the plain product name.
    document.title = activeName ? `${activeName} – Quobrix Studio` : 'Quobrix Studio'
  }, [activeName])

  // On home there is nothing to leave, so the answer is true without asking.
  const mayLeave = async () => activeId === null || confirmLeave('project')
  // Null leads to the projects page, which is what the home tab selects.
  const show = (projectId: string | null) =>
    projectId ? navigate({ to: '/editor/$projectId', params: { projectId } }) : navigate({ to: '/projects' })

  // The open list here is the filtered one, in the order of the tab store. For reopening, closed
  // ids are passed over until one is found that the project list still has; null disables the menu
  // item.
  return {
    activeId,
    openingId,
    open: shown,
    lastClosedId: closed.find((id) => projectById.has(id)) ?? null,
    mayLeave,
    async select(projectId: string | null) {
      // Selecting the tab already shown does nothing and asks nothing.
      if (projectId !== activeId && (await mayLeave())) await show(projectId)
    },
    async close(projectIds: readonly string[]) {
      const closesActive = activeId !== null && projectIds.includes(activeId)
      if (closesActive) {
        // A refusal keeps every tab of this call, including those that are not active.
        if (!(await mayLeave())) return
        // The active id stays in the list although it is closing, so that neighbourTab can see
        // where it stood. With A, B, C, D open, B active, and B and C closing, it gets A, B, D.
        const staying = shown.map(({ id }) => id).filter((id) => id === activeId || !projectIds.includes(id))
        await show(neighbourTab(activeId, staying))
      }
      // Comes after the navigation, so the active project has been left before its tab goes.
      // Closing only other tabs gets here directly, without a question.
      closeProjectTabs(projectIds)
    },
  }
}

/** Only in the desktop window, as a browser keeps these keys for its own tabs. Null until they work. */
function useTabShortcuts(tabs: WindowTabs): TabKeyTexts | null {
  // While null, tooltips show the label alone and the menu leaves out the key hints.
  const [keys, setKeys] = useState<TabKeyTexts | null>(null)
  // The listener is registered once but needs the tabs of the latest render. Without this it would
  // go on selecting and closing by the list from the first one.
  const currentTabs = useEffectEvent(() => tabs)
  useEffect(() => {
    if (!getDesktopBridge()) return
    const end = new AbortController()
    void import('./tab-shortcuts').then(({ listenForTabShortcuts, tabKeyTexts }) => {
      // The signal is aborted on unmount, which is how the listener learns that it should end.
      listenForTabShortcuts(() => currentTabs(), end.signal)
      setKeys(tabKeyTexts())
    })
    return () => end.abort()
  }, [])
  return keys
}

/**
 * The tab buttons and the list given to TabOwner must form their ids in the same way, or that list
 * would name elements that do not exist.
 */
function tabElementId(tab: string): string {
  return `project-tab-${tab}`
}

function withKeys(label: string, keys: string | undefined): string {
  return keys ? `${label} (${keys})` : label
}

/** The arrow keys only move the focus: showing a project is more than a glance. */
function moveFocusAlongTabs(event: KeyboardEvent<HTMLElement>): void {
  // Any other key gives undefined and is left to its usual handling.
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key]
  if (!step) return
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')]
  const index = tabs.indexOf(document.activeElement as HTMLElement)
  // Focus wraps at both ends. With three tabs, right from the last is 3 % 3 = 0, the first; left
  // from the first is -1 % 3 = -1, which at() reads as the last.
  tabs.at((index + step) % tabs.length)?.focus()
}
