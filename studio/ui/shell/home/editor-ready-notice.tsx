/*
 * Shows a line with an open button while EditorStage offers its editor, and nothing otherwise. The
 * button calls showStagedEditor with `surface` as the place it was opened from.
 */
import { useStore } from '@/base/use-store'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { EditorStage, showStagedEditor } from './project-launch'

/** Offers the editor that is ready while the person is still busy on home. */
export function EditorReadyNotice({ surface }: { surface: string }) {
  const translate = useTranslate()
  const isOffered = useStore(EditorStage, (state) => state.isOffered)
  if (!isOffered) return null
  // A failed opening is swallowed in the click, so this notice shows no error for it.
  return (
    <p className="quobrix-editor-ready" role="status">
      {translate('launch.editorReady')}
      <span aria-hidden="true"> · </span>
      <Button
        variant="ghost"
        size="xs"
        data-tooltip={translate('launch.openTitle')}
        data-tooltip-side="bottom"
        onClick={() => showStagedEditor({ from: surface, now: true }).catch(() => {})}
      >
        {translate('launch.open')}
      </Button>
    </p>
  )
}
