import { formatPlanSeconds } from '@quobrix/agent-core/plan/figures'
import type { PlanFrame, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { useState } from 'react'
import { interfaceLanguage } from '@/base/translate'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { useTranslate } from '@/ui/kit/use-translate'
import { NarrationField, type TextRange } from './narration-field'
import { SceneComments } from './scene-comments'
import { SceneDirection } from './scene-direction'
import { ScenePreview } from './scene-preview'
import { SceneSources } from './scene-sources'
import type { PlanEdit } from './use-planner-port'
import './scene-row.css'
import './scene-words.css'

interface SceneRowProps {
  plan: ProjectPlan
  scene: PlanScene
  figure: PlanFigures['scenes'][number]
  frame: PlanFrame
  number: number
  isLit: boolean
  onEdit: ((edit: PlanEdit) => void) | null
}

export function SceneRow({ plan, scene, figure, frame, number, isLit, onEdit }: SceneRowProps) {
  const translate = useTranslate()
  const [marked, setMarked] = useState<TextRange | null>(null)
  const { beat, narration, onScreenText, seconds, visual } = scene
  return (
    <li
      className={isLit ? 'quobrix-plan-scene quobrix-planner-lit' : 'quobrix-plan-scene'}
      data-scene-id={scene.id}
    >
      <ScenePreview scene={scene} frame={frame} />
      <div className="quobrix-plan-scene-body">
        <header>
          <h3>
            <small>{number}</small> {beat}
          </h3>
          <time>
            {formatPlanSeconds(figure.start)}–{formatPlanSeconds(figure.end)}
          </time>
          {seconds !== undefined && narration && <SpeakingSpeed wordsPerSecond={figure.wordsPerSecond} />}
          <SceneDirection plan={plan} scene={scene} number={number} onEdit={onEdit} />
        </header>
        <NarrationField scene={scene} number={number} onEdit={onEdit} onMark={setMarked} />
        <SceneComments plan={plan} scene={scene} marked={marked} onEdit={onEdit} />
        <dl>
          <div>
            <dt>{translate(`planner.visual.${visual.kind}`)}</dt>
            <dd>{visual.description}</dd>
          </div>
          {onScreenText && (
            <div>
              <dt>{translate('planner.script.onScreen')}</dt>
              <dd>{onScreenText}</dd>
            </div>
          )}
        </dl>
        <SceneSources plan={plan} sceneId={scene.id} />
      </div>
    </li>
  )
}

/** Where the length is fixed, it tells how fast the words have to be said, whatever pace was chosen. */
function SpeakingSpeed({ wordsPerSecond }: { wordsPerSecond: number }) {
  const translate = useTranslate()
  const number = wordsPerSecond.toLocaleString(interfaceLanguage(), { maximumFractionDigits: 1 })
  return <span className="quobrix-plan-speed">{translate('planner.script.speed', { number })}</span>
}
