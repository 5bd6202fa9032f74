/*
 * Lays out home: navigation and footer at the side, the routed page in the main part, and at most
 * one dialog beside them. Which dialog is mounted follows from `ProjectDialogStore`, so a page
 * opens one through that store and does not render it itself. The navigation works out from the
 * path which link is current and whether the sidebar lists projects too.
 */
import { Link, Outlet, useLocation } from '@tanstack/react-router'
import { Film, House, Settings } from 'lucide'
import { useEffect } from 'react'
import { useStore } from '@/base/use-store'
import { createIcon } from '@/ui/kit/icon'
import { lazyPart } from '@/ui/kit/lazy-part'
import { useTranslate } from '@/ui/kit/use-translate'
import { recordBootMark } from '../start/telemetry-client'
import { HomePage } from './home-page'
import { LanguageMenu } from './language-menu'
import { openNewProject, openProjectDetails, ProjectDialogStore } from './project-dialogs'
import { ThemeSwitch } from './theme-switch'
import { WorkspaceButton } from './workspace-button'
import './home-frame.css'

const HomeIcon = createIcon(House, 'HomeIcon')
const ProjectsIcon = createIcon(Film, 'ProjectsIcon')
const SettingsIcon = createIcon(Settings, 'SettingsIcon')

/**
 * Each of these has an import of its own, so home does not have to carry their code from the
 * start. The modules must keep their default export, which is what is handed to `lazyPart`.
 */
const NewProjectDialog = lazyPart(async () => (await import('./new-project-dialog')).default)
const ImportProjectDialog = lazyPart(async () => (await import('./import-project-dialog')).default)
const ProjectDetailsDialog = lazyPart(async () => (await import('./project-details-dialog')).default)
const WorkspacesDialog = lazyPart(async () => (await import('./workspaces-dialog')).default)
const StorageDialog = lazyPart(async () => (await import('./storage-dialog')).default)
const TrashDialog = lazyPart(async () => (await import('./trash-dialog')).default)
const SidebarProjects = lazyPart(async () => (await import('./sidebar-projects')).default)

/** The pages of home beside their navigation. While an editor is made ready behind them, they cover it. */
export function HomeFrame() {
  // The `kind` picks the component, and null mounts none. Closing therefore unmounts the dialog,
  // and its local state is gone when it opens again.
  const dialog = useStore(ProjectDialogStore, (state) => state.dialog)
  // The empty dependency list ties the mark to the mount, so moving between the pages inside the
  // outlet does not record it again.
  useEffect(() => recordBootMark('home'), [])
  return (
    <div className="quobrix-home-frame-page" data-editor-cover="home">
      <aside>
        <HomeNav />
        <footer>
          <WorkspaceButton />
          <SettingsLink />
          <LanguageMenu variant="sidebar" />
          <ThemeSwitch />
        </footer>
      </aside>
      <main>
        <Outlet />
      </main>
      {dialog?.kind === 'new' && <NewProjectDialog />}
      {dialog?.kind === 'import' && <ImportProjectDialog />}
      {dialog?.kind === 'details' && <ProjectDetailsDialog project={dialog.project} />}
      {dialog?.kind === 'workspaces' && <WorkspacesDialog />}
      {dialog?.kind === 'trash' && <TrashDialog />}
      {dialog?.kind === 'storage' && <StorageDialog />}
    </div>
  )
}

/**
 * Joins the page to the dialogs: `HomePage` only gets two callbacks and need not know the store
 * behind them.
 */
export function HomeRoute() {
  return <HomePage onCreateProject={openNewProject} onEditProject={openProjectDetails} />
}

function HomeNav() {
  const translate = useTranslate()
  // A slash at the end is dropped, so `/projects/` still equals `/projects` in the comparisons
  // below.
  const path = useLocation({ select: ({ pathname }) => pathname.replace(/\/$/, '') })
  // A series has no link of its own here, so its pages mark `/projects/all` as current.
  const isSeries = path.startsWith('/projects/series')
  const pages = [
    { to: '/projects', label: translate('projectTabs.home'), Icon: HomeIcon },
    { to: '/projects/all', label: translate('projects.title'), Icon: ProjectsIcon },
  ] as const
  // True only on the two linked pages themselves. Elsewhere, on a series for example, the sidebar
  // lists the projects.
  const showsProjects = pages.some(({ to }) => to === path)
  return (
    <>
      <nav>
        {pages.map(({ to, label, Icon }) => (
          <Link
            key={to}
            to={to}
            className="quobrix-home-nav-link"
            aria-current={path === to || (to === '/projects/all' && isSeries) ? 'page' : undefined}
            activeOptions={{ exact: true }}
          >
            <Icon size={16} />
            <span>{label}</span>
          </Link>
        ))}
      </nav>
      {!showsProjects && <SidebarProjects />}
    </>
  )
}

function SettingsLink() {
  const translate = useTranslate()
  // Matched by its beginning, so pages below `/account` mark the link too.
  const isHere = useLocation({ select: ({ pathname }) => pathname.startsWith('/account') })
  return (
    <Link to="/account" className="quobrix-home-nav-link" aria-current={isHere ? 'page' : undefined}>
      <SettingsIcon size={16} />
      <span>{translate('account.settings')}</span>
    </Link>
  )
}
