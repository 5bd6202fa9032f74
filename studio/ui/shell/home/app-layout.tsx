import { Outlet } from '@tanstack/react-router'
import { useEffect } from 'react'
import { notices } from '@/base/notices'
import { translate } from '@/base/translate'
import { useProjectList } from '@/storage/workspace/project-list'
import { watchWorkspaceAccess } from '../start/workspace-access'
import { AppTitleBar } from './app-title-bar'
import { EditorLayer } from './editor-layer'
import { continueProjectMove } from './project-move'
import './app-layout.css'

/** The one frame around home and editor. */
export function AppLayout() {
  useEffect(() => {
    useProjectList
      .getState()
      .loadProjects()
      .catch((error: Error) => {
        notices.error(translate('projects.toasts.listFailed'), { description: error.message })
      })
    void continueProjectMove()
    return watchWorkspaceAccess()
  }, [])
  return (
    <div className="quobrix-app">
      <AppTitleBar />
      <div className="quobrix-app-content">
        <EditorLayer />
        <Outlet />
      </div>
    </div>
  )
}
