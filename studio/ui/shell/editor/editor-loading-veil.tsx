/*
 * Covers the editor with the outline of the coming picture until the project is open. Where the
 * picture will stand is worked out from the initial sizes of the panels. A failure adds a message
 * over it, with buttons to try again or close the tab.
 */
import type { CSSProperties } from 'react'
import { Button } from '@/ui/kit/button'
import { useTranslate } from '@/ui/kit/use-translate'
import { useInitialEditorSizes } from './panel-layout'
import './editor-loading-veil.css'

interface EditorLoadingVeilProps {
  visible: boolean
  /**
   * Null while the project is still opening.
   */
  failure: string | null
  canvas: { width: number; height: number; backgroundColor?: string }
  onRetry(): void
  onClose(): void
}

/** Over the editor until its project is open, with the empty canvas where the picture will be. */
export function EditorLoadingVeil({ visible, failure, canvas, onRetry, onClose }: EditorLoadingVeilProps) {
  const translate = useTranslate()
  const { assistant, panel, rail, timeline } = useInitialEditorSizes()
  if (!visible) return null
  // The order is top, right, bottom, left. An assistant of 330, a timeline of 40, a rail of 50 and
  // a panel of 300 give "0 330px 40% 350px".
  const place: CSSProperties = { inset: `0 ${assistant}px ${timeline}% ${rail + panel}px` }
  const shape = {
    '--aspect': canvas.width / canvas.height,
    background: canvas.backgroundColor ?? '#000',
  } as CSSProperties
  return (
    <div className="quobrix-editor-veil" data-testid="editor-loading-veil">
      <div className="quobrix-veil-picture" style={place}>
        <div style={shape} />
      </div>
      {failure !== null && (
        <div className="quobrix-veil-failure" role="alert">
          <h2>{translate('projectTabs.openFailed')}</h2>
          <p>{failure}</p>
          <div>
            <Button variant="secondary" size="sm" onClick={onClose}>
              {translate('projectTabs.closeTab')}
            </Button>
            <Button size="sm" onClick={onRetry}>
              {translate('common.retry')}
            </Button>
          </div>
        </div>
      )}
    </div>
  )
}
