/*
 * Shows the voice and the pace of a scene as chips with a menu, and turns a choice into an edit of
 * the plan. A scene stores a value only where it departs from the plan; otherwise the plan's value
 * is shown and the first entry of the menu is marked. Both chips share DirectionChip, which knows
 * only ids and names, while each chip translates the chosen id into its own edit.
 */
import { briefFormat } from '@quobrix/agent-core/plan/figures'
import type { PlanPacing, PlanScene, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { Pencil } from 'lucide'
import type { ReactNode } from 'react'
import { usePlanVoices } from '@/creation/planner/voice-samples'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { setScenePacing, setSceneVoice } from './plan-edits'
import type { PlanEdit } from './use-planner-port'
import { VoiceSampleButton } from './voice-sample-button'
import './plan-chip.css'

const EditIcon = createIcon(Pencil, 'EditIcon')

/**
 * The order here is the order in the menu, and each entry needs a name under planner.pacing.
 */
export const PACINGS: readonly PlanPacing[] = ['calm', 'steady', 'brisk']
/** A choice that follows the plan. */
const OF_PLAN = ''

interface SceneDirectionProps {
  plan: ProjectPlan
  scene: PlanScene
  number: number
  /**
   * Null makes the chips read-only: they still show their values, but their menus cannot be
   * opened.
   */
  onEdit: ((edit: PlanEdit) => void) | null
}

/** How a scene is spoken, where it departs from the plan. */
export function SceneDirection(props: SceneDirectionProps) {
  const { plan, scene } = props
  // Without narration nothing is spoken, so voice and pace have no meaning. The voice chip also
  // needs a built-in voice in the plan.
  if (!scene.narration) return null
  return (
    <span className="quobrix-plan-direction">
      {plan.voice?.kind === 'built-in' && <VoiceChip {...props} ofPlan={plan.voice} />}
      <PaceChip {...props} />
    </span>
  )
}

function PaceChip({ plan, scene, number, onEdit }: SceneDirectionProps) {
  const translate = useTranslate()
  // The pace that applies without a choice for the scene. With 'steady' here and none in the
  // scene, the chip reads Steady, yet the entry that follows the plan is the one marked.
  const ofPlan = briefFormat(plan.brief).pacing
  const nameOf = (pacing: PlanPacing) => translate(`planner.pacing.${pacing}`)
  return (
    <DirectionChip
      label={translate('planner.direction.pace')}
      value={nameOf(scene.pacing ?? ofPlan)}
      menuLabel={translate('planner.direction.paceOf', { number })}
      chosen={scene.pacing ?? OF_PLAN}
      ofPlan={translate('planner.direction.planPace', { pace: nameOf(ofPlan) })}
      options={PACINGS.map((pacing) => ({ id: pacing, name: nameOf(pacing) }))}
      onChoose={onEdit && ((id) => onEdit(setScenePacing(scene.id, (id || null) as PlanPacing | null)))}
    />
  )
}

interface VoiceChipProps extends SceneDirectionProps {
  ofPlan: NonNullable<ProjectPlan['voice']>
}

function VoiceChip({ ofPlan, scene, onEdit }: VoiceChipProps) {
  const translate = useTranslate()
  const voices = usePlanVoices()
  const { voiceId, name, language } = ofPlan
  // Falls back to the bare id while the list of voices has not arrived or does not contain it.
  const nameOf = (id: string | undefined) => voices.find((voice) => voice.id === id)?.name ?? id ?? ''
  const planVoice = name ?? nameOf(voiceId)
  const label = translate('planner.script.voice')
  // The voice that is really heard: the scene's own, else the plan's. The sample button appears
  // only if the list knows it.
  const spoken = voices.find(({ id }) => id === (scene.voice ?? voiceId))
  // An id that matches no voice, such as the one for following the plan, is passed as null and so
  // clears the scene's choice. This also explains the condition on onChoose below: even without a
  // list, a scene with its own voice can return to the plan's.
  const choose = (id: string) =>
    onEdit?.(setSceneVoice(scene.id, voices.find((voice) => voice.id === id) ?? null))
  return (
    <>
      <DirectionChip
        label={label}
        value={scene.voice ? nameOf(scene.voice) : planVoice}
        menuLabel={label}
        chosen={scene.voice ?? OF_PLAN}
        ofPlan={translate('planner.direction.planVoice', { name: planVoice })}
        options={voices}
        onChoose={onEdit && (voices.length > 0 || scene.voice) ? choose : null}
      />
      {spoken && <VoiceSampleButton voice={spoken} language={language} />}
    </>
  )
}

interface DirectionChipProps {
  label: string
  value: string
  menuLabel: string
  chosen: string
  ofPlan: ReactNode
  options: readonly { id: string; name: string }[]
  onChoose: ((id: string) => void) | null
}

/**
 * A menu of one choice behind a chip. The label for screen readers joins name and value, as in
 * 'Pace: Calm'. Picking the entry that is already chosen is ignored, so it leaves no needless edit
 * behind.
 */
function DirectionChip(props: DirectionChipProps) {
  const { label, value, menuLabel, chosen, ofPlan, options, onChoose } = props
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <button
          type="button"
          className="quobrix-plan-chip"
          disabled={!onChoose}
          aria-label={`${label}: ${value}`}
        >
          {label} <strong>{value}</strong>
          {onChoose && <EditIcon size={10} />}
        </button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end" aria-label={menuLabel} aria-labelledby={undefined}>
        <DropdownMenuRadioGroup value={chosen} onValueChange={(id) => id !== chosen && onChoose?.(id)}>
          <DropdownMenuRadioItem value={OF_PLAN}>{ofPlan}</DropdownMenuRadioItem>
          <DropdownMenuSeparator />
          {options.map(({ id, name }) => (
            <DropdownMenuRadioItem key={id} value={id}>
              {name}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}
