/*
 * Lists the brief of a plan as rows of terms and details: goal, audience, look, pace, voice and
 * music. Goal, audience and tone are read straight from the brief, the pace through `briefFormat`.
 * Only the pace can be changed here, and its change leaves through `onEdit` as a plan edit; the
 * other rows are text, apart from a sample button for some voices. Audience, tone, voice and music
 * have no row when the plan lacks them.
 */
import { briefFormat } from '@quobrix/agent-core/plan/figures'
import type { PlanMusic, PlanVoice, ProjectPlan } from '@quobrix/agent-core/plan/records'
import type { ReactNode } from 'react'
import { usePlanVoices } from '@/creation/planner/voice-samples'
import { Segmented } from '@/ui/kit/segmented'
import { useTranslate } from '@/ui/kit/use-translate'
import { setPlanPacing } from './plan-edits'
import { PACINGS } from './scene-direction'
import type { PlanEdit } from './use-planner-port'
import { VoiceSampleButton } from './voice-sample-button'

/** What the whole video is to be. */
export function PlanBriefRows({
  plan,
  onEdit,
}: {
  plan: ProjectPlan
  /**
   * Null turns the pace control into plain text.
   */
  onEdit: ((edit: PlanEdit) => void) | null
}) {
  const translate = useTranslate()
  const { goal, audience, tone } = plan.brief
  const { pacing } = briefFormat(plan.brief)
  const paceLabel = translate('planner.direction.pace')
  return (
    <dl className="quobrix-plan-brief">
      <BriefRow label={translate('planner.brief.goal')}>{goal}</BriefRow>
      {audience && <BriefRow label={translate('planner.brief.audience')}>{audience}</BriefRow>}
      {tone.length > 0 && <BriefRow label={translate('planner.brief.look')}>{tone.join(', ')}</BriefRow>}
      <BriefRow label={paceLabel}>
        {onEdit ? (
          <Segmented
            label={paceLabel}
            value={pacing}
            options={PACINGS.map((value) => [value, translate(`planner.pacing.${value}`)])}
            onChange={(value) => onEdit(setPlanPacing(value))}
          />
        ) : (
          translate(`planner.pacing.${pacing}`)
        )}
      </BriefRow>
      {plan.voice && <VoiceRow voice={plan.voice} />}
      {plan.music && <MusicRow music={plan.music} />}
    </dl>
  )
}

function VoiceRow({ voice }: { voice: PlanVoice }) {
  const translate = useTranslate()
  const voices = usePlanVoices()
  const { kind, voiceId, name, language, direction } = voice
  // Undefined when the list has no voice with this id. The row then lacks the sample button, and
  // the name has one source fewer.
  const known = voices.find(({ id }) => id === voiceId)
  // The name in the plan goes before the one in the list, and the bare id comes last. A voice with
  // id `v7`, no name and no match in the list is shown as `v7`.
  const who =
    kind === 'person' || kind === 'none'
      ? translate(`planner.voiceKind.${kind}`)
      : (name ?? known?.name ?? voiceId)
  return (
    <BriefRow label={translate('planner.brief.voice')} direction={direction}>
      {[who, language].filter(Boolean).join(' · ')}
      {kind === 'built-in' && known && <VoiceSampleButton voice={known} language={language} />}
    </BriefRow>
  )
}

function MusicRow({ music: { source, mood, bpm, direction } }: { music: PlanMusic }) {
  const translate = useTranslate()
  // Missing parts are filtered out before joining, so a track without a tempo shows its source and
  // mood with one dot between them.
  const parts = [
    translate(`planner.music.${source}`),
    mood,
    bpm && translate('planner.brief.bpm', { count: bpm }),
  ]
  return (
    <BriefRow label={translate('planner.brief.music')} direction={direction}>
      {parts.filter(Boolean).join(' · ')}
    </BriefRow>
  )
}

/**
 * The direction stands in small type under the value, and only if there is one.
 */
function BriefRow(props: { label: string; direction?: string; children: ReactNode }) {
  return (
    <div>
      <dt>{props.label}</dt>
      <dd>
        {props.children}
        {props.direction && <small>{props.direction}</small>}
      </dd>
    </div>
  )
}
