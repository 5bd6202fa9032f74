/*
 * Shows the grading pane in its dock layout, inside a section whose accessible name is translated.
 */
import { useTranslate } from '@/ui/kit/use-translate'
import { ColorGradePane } from './color-grade-pane'

export function ColorGradingDock() {
  const translate = useTranslate()
  return (
    <section className="quobrix-color-dock" aria-label={translate('editor.colorPanel.dockLabel')}>
      <ColorGradePane layout="dock" />
    </section>
  )
}
