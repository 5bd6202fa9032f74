/*
 * Renders one scene of a plan as a list item, from its preview and time span through the narration
 * and other wordings to the facts behind it. The plan comes down through props, and a chosen
 * wording goes up through `onEdit` as a function from one plan to the next, so no copy of the plan
 * is kept here. The only state is the marked range of text: the row holds the one for the
 * narration and `OnScreenText` holds its own, and each goes to the `SceneComments` of the same
 * field.
 */
import './scene-row.css'
import './scene-words.css'
import { formatPlanSeconds } from '@quobrix/agent-core/plan/figures'
import type { PlanFrame, PlanReference, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { takePlanWording } from '@quobrix/agent-core/plan/revise'
import { ExternalLink } from 'lucide'
import { type ComponentProps, useState } from 'react'
import { interfaceLanguage } from '@/base/translate'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { linkHost } from './link-host'
import { NarrationField, type ScriptRange } from './narration-field'
import { SceneComments } from './scene-comments'
import { SceneDirection } from './scene-direction'
import { ScenePreview } from './scene-preview'
import type { PlanEdit } from './use-planner-port'

interface SceneRowProps {
  projectId: string
  plan: ProjectPlan
  scene: PlanScene
  figure: PlanFigures['scenes'][number]
  frame: PlanFrame
  number: number
  isLit: boolean
  /**
   * Null means that the plan cannot be edited now: `isEditable` becomes false and the wording
   * buttons are disabled.
   */
  onEdit: ((edit: PlanEdit) => void) | null
}

interface SceneWordingsProps {
  plan: ProjectPlan
  scene: PlanScene
  onEdit: ((edit: PlanEdit) => void) | null
}

const LinkIcon = createIcon(ExternalLink, 'LinkIcon')

export function SceneRow(props: SceneRowProps) {
  const { projectId, plan, scene, figure, frame, number, isLit, onEdit } = props
  const translate = useTranslate()
  // Set by `NarrationField` and read by its sibling `SceneComments`, so it has to live in their
  // common parent. The on-screen text keeps a separate mark, because a range only makes sense in
  // the text it was taken from.
  const [marked, setMarked] = useState<ScriptRange | null>(null)
  const { beat, narration, onScreenText, seconds, visual } = scene
  // These parts only learn whether editing is possible; the edit callback itself is not passed to
  // them.
  const words = { projectId, plan, scene, number, isEditable: onEdit !== null }
  // The speaking speed needs both a fixed length and some narration. `seconds` is compared with
  // undefined, so a length of 0 still counts as fixed.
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
        <NarrationField {...words} onMark={setMarked} />
        <SceneWordings plan={plan} scene={scene} onEdit={onEdit} />
        <SceneComments {...words} field="narration" marked={marked} />
        <dl>
          <div>
            <dt>{translate(`planner.visual.${visual.kind}`)}</dt>
            <dd>{visual.description}</dd>
          </div>
          {onScreenText && (
            <div>
              <dt>{translate('planner.script.onScreen')}</dt>
              <dd>
                <OnScreenText {...words} />
              </dd>
            </div>
          )}
        </dl>
        <SceneSources plan={plan} sceneId={scene.id} />
      </div>
    </li>
  )
}

/** Its words are the agent’s to change; they can be marked for a comment. */
function OnScreenText(props: Omit<ComponentProps<typeof SceneComments>, 'field' | 'marked'>) {
  const translate = useTranslate()
  // Null while nothing is marked. A cursor resting at 5 reports start 5 and end 5, which is stored
  // as null; marking from 5 up to 9 is stored as start 5 and end 9, with the end not included.
  const [marked, setMarked] = useState<ScriptRange | null>(null)
  // The value is controlled and `onChange` does nothing, so React puts the text back after any
  // typing. Key presses are stopped here so that React key handlers further up do not take them as
  // shortcuts while text is being marked.
  return (
    <>
      <textarea
        dir="auto"
        className="quobrix-plan-on-screen"
        rows={1}
        // Not `readOnly`, which takes the cursor away by which the keyboard marks.
        aria-readonly
        value={props.scene.onScreenText}
        aria-label={translate('planner.script.onScreen')}
        onChange={() => {}}
        onKeyDown={(event) => event.stopPropagation()}
        onSelect={({ currentTarget: { selectionStart: start, selectionEnd: end } }) =>
          setMarked(end > start ? { start, end } : null)
        }
      />
      <SceneComments {...props} field="onScreenText" marked={marked} />
    </>
  )
}

/** Where the length is fixed, it tells how fast the words have to be said, whatever pace was chosen. */
function SpeakingSpeed({ wordsPerSecond }: { wordsPerSecond: number }) {
  const translate = useTranslate()
  // Shows at most one decimal in the number format of the interface language: 2.46 reads 2.5 in
  // English and 2,5 in German.
  const number = wordsPerSecond.toLocaleString(interfaceLanguage(), { maximumFractionDigits: 1 })
  return <span className="quobrix-plan-speed">{translate('planner.script.speed', { number })}</span>
}

/** Other words that the agent offers for a text of the scene; a press puts them there. */
function SceneWordings({ plan, scene, onEdit }: SceneWordingsProps) {
  const translate = useTranslate()
  // Alternatives belong to the whole plan, so those for other scenes are filtered out first; if
  // none are left, the empty array renders nothing. A press hands over a function, so the wording
  // is put into the plan that is current when the edit runs, not the one drawn here. The option
  // text serves as the key, so it has to be unique within one alternative.
  return plan.alternatives
    .filter(({ sceneId }) => sceneId === scene.id)
    .map(({ id, field, options }) => (
      <section key={id} className="quobrix-plan-wordings">
        <h4>{translate(`planner.wordings.${field}`)}</h4>
        {options.map((option) => (
          <button
            key={option}
            type="button"
            disabled={!onEdit}
            onClick={() => onEdit?.((current, at) => takePlanWording(current, id, option, at))}
          >
            {option}
          </button>
        ))}
      </section>
    ))
}

/** Where the facts of a scene come from. */
function SceneSources({ plan, sceneId }: { plan: ProjectPlan; sceneId: string }) {
  const translate = useTranslate()
  // Keeps a reference only if at least one of its facts names this scene, and then only those
  // facts. With facts for the scenes [a], [b] and [a, b], scene a gets the first and the third. An
  // empty array makes `flatMap` drop the reference.
  const sources = plan.references.flatMap((reference) => {
    const facts = reference.facts.filter(({ sceneIds }) => sceneIds.includes(sceneId))
    return facts.length > 0 ? [{ reference, facts: facts.map(({ text }) => text) }] : []
  })
  // Without this the label would stand there with no source after it.
  if (sources.length === 0) return null
  return (
    <p className="quobrix-plan-sources">
      {translate('planner.sources.label')}
      {sources.map((source) => (
        <SourceChip key={source.reference.id} {...source} />
      ))}
    </p>
  )
}

function SourceChip({ reference, facts }: { reference: PlanReference; facts: readonly string[] }) {
  const { title, url } = reference
  // The host decides on the tooltip and on the kind of chip: a `url` for which `linkHost` gives
  // none is never used as an `href`, and the title is shown as plain text.
  const host = linkHost(url)
  const heading = host ? `${title} · ${host}` : title
  // The heading takes the first line and each fact one more, so a reference with two facts gives
  // three lines.
  const tooltip = [heading, ...facts].join('\n')
  if (!host) {
    return (
      <span className="quobrix-plan-source" data-tooltip={tooltip}>
        <span>{title}</span>
      </span>
    )
  }
  // The source opens in a new tab, and `noopener noreferrer` gives that page neither a handle on
  // this window nor a referrer.
  return (
    <a
      className="quobrix-plan-source"
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      data-tooltip={tooltip}
    >
      <span>{title}</span>
      <LinkIcon size={10} />
    </a>
  )
}
