import './color-page.css'
import { ColorGradingDock } from './color-grading-dock'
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
