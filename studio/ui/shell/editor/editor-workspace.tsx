/*
 * Sets the outer frame of the editor and places what it is handed: the rail, then the main area
 * with the children, then the assistant's column if there is one. The contents come from the
 * caller as nodes. From the stores it reads only the workspace, exposed as a data attribute for
 * styling, and the project name, which becomes a heading.
 */
import type { CSSProperties, ReactNode } from 'react'
import { useStore } from '@/base/use-store'
import { CurrentProjectStore } from '@/document/core/project-store'
import { useTranslate } from '@/ui/kit/use-translate'
import type { AssistantDock } from './editor-docks'
import { editorLayoutCssVariables } from './layout-metrics'
import { EditorLayoutStore } from './layout-store'
import './editor-workspace.css'

interface EditorWorkspaceProps {
  rail: ReactNode
  assistant: AssistantDock | null
  children: ReactNode
}

/**
 * Worked out once when the module loads, so all renders share one object. The cast is needed
 * because `CSSProperties` has no custom properties such as `--editor-field-height`.
 */
const MEASURES = editorLayoutCssVariables() as CSSProperties

/** The frame of the editor: the rail, the working area and the assistant beside it. */
export function EditorWorkspace({ rail, assistant, children }: EditorWorkspaceProps) {
  const translate = useTranslate()
  const workspace = useStore(EditorLayoutStore, (state) => state.workspace)
  const projectName = useStore(CurrentProjectStore, (state) => state.currentProject?.name)
  return (
    <div className="quobrix-product quobrix-editor" data-editor-workspace={workspace} style={MEASURES}>
      {rail}
      <main className="quobrix-editor-workspace" aria-label={translate('editor.shell.label')}>
        <h1 className="quobrix-hidden-text">{projectName}</h1>
        <div className="quobrix-editor-center">{children}</div>
      </main>
      {assistant && <AssistantColumn {...assistant} />}
    </div>
  )
}

/**
 * The width is set inline from the dock, and the handle stands beside the body, not inside it, so
 * it is no part of the body's content.
 */
export function AssistantColumn({ content, width, handle }: AssistantDock) {
  return (
    <aside
      className="quobrix-editor-column quobrix-editor-column-end quobrix-editor-column-assistant"
      data-testid="editor-assistant-column"
      style={{ width }}
    >
      <div className="quobrix-editor-column-body">{content}</div>
      {handle}
    </aside>
  )
}
