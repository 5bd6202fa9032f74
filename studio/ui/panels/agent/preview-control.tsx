/*
 * Offers a rendered preview for watching and says whether it still shows the current edit. The
 * revision comes live from the editor session, and the film is read from the workspace only while
 * it is open. `PreviewFilm` owns the object URL that it makes from the file and gives it back when
 * it goes away.
 */
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { RenderQueueJob } from '@/media/records'
import { currentWorkspaceRoot } from '@/storage/session'
import { readWorkspaceFile } from '@/storage/workspace/workspace-files'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { useEditorAgentSession } from '@/ui/shell/editor/agent-session-provider'

/** A short film that the agent rendered to look at its work; the person can watch it too. */
export function PreviewControl({ job }: { job: RenderQueueJob }) {
  const translate = useTranslate()
  const revision = useEditorRevision()
  const [isOpen, setIsOpen] = useState(false)
  // The job holds its revision as text, so the number is turned into text first: 12 matches '12'.
  // A job without assistant data counts as an earlier edit.
  const isCurrent = String(revision) === job.assistant?.sourceRevision
  return (
    <>
      <div className="quobrix-agent-export">
        <span role="status">
          {translate(isCurrent ? 'agentPanel.previewCurrentEdit' : 'agentPanel.previewEarlierEdit')}
        </span>
        <Button
          variant="secondary"
          size="xs"
          aria-expanded={isOpen}
          disabled={revision === undefined}
          onClick={() => setIsOpen(!isOpen)}
        >
          {translate(isOpen ? 'agentPanel.closePreview' : 'agentPanel.openPreview')}
        </Button>
      </div>
      {isOpen && revision !== undefined && <PreviewFilm path={job.savedPath ?? ''} />}
    </>
  )
}

function PreviewFilm({ path }: { path: string }) {
  const translate = useTranslate()
  // Null means that the file is still being read; an object with a null url means that it could
  // not be.
  const [film, setFilm] = useState<{ url: string | null } | null>(null)
  useEffect(() => {
    let url: string | null = null
    let isShown = true
    const open = async () => {
      const file = await readWorkspaceFile(currentWorkspaceRoot(), path.split('/')).catch(() => null)
      // Reading may end after the path has changed or the film was closed. Without this check a
      // URL would be made that the cleanup, already run, could no longer revoke.
      if (!isShown) return
      url = file && URL.createObjectURL(file)
      setFilm({ url })
    }
    void open()
    return () => {
      isShown = false
      // The browser keeps the file's data reachable until its URL is revoked, so each URL made
      // here is given back with its effect.
      if (url) URL.revokeObjectURL(url)
    }
  }, [path])
  if (!film) return <div className="quobrix-agent-media" />
  if (!film.url) return <p role="alert">{translate('agentPanel.previewGone')}</p>
  return (
    // biome-ignore lint/a11y/useMediaCaption: the captions are part of the picture.
    <video className="quobrix-agent-media" src={film.url} controls autoPlay playsInline />
  )
}

/** Undefined once the project is closed. */
function useEditorRevision(): number | undefined {
  const executor = useEditorAgentSession().session?.executor
  // Without an executor there is nothing to listen to, but React still needs a function to
  // unsubscribe with.
  return useSyncExternalStore(
    (listener) => executor?.subscribeRevision(listener) ?? (() => {}),
    () => executor?.revision(),
  )
}
