/*
 * Puts the grading pane in a labelled dock, followed by the strip of clips. Nothing passes between
 * them here: the strip writes its picks to the selection and playback stores.
 */
import { useTranslate } from '@/ui/kit/use-translate'
import { ColorGradePane } from './color-grade-pane'
import './color-page.css'
import { ColorTimelineNavigator } from './color-timeline-navigator'

/** Takes the place of the timeline while a person grades. */
export function ColorPage() {
  return (
    <div className="quobrix-color-page">
      <ColorGradingDock />
      <ColorTimelineNavigator />
    </div>
  )
}

function ColorGradingDock() {
  const translate = useTranslate()
  return (
    <section className="quobrix-color-dock" aria-label={translate('editor.colorPanel.dockLabel')}>
      <ColorGradePane layout="dock" />
    </section>
  )
}
