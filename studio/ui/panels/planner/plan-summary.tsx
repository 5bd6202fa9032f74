/*
 * Sums up a plan beside its script: the button that approves or resumes it, its price, its
 * material and its versions. Approval goes to the planner port together with the shown credits,
 * while going back to a version goes through `onEdit` as a plan edit. Either of the two can be
 * null, which disables the controls that depend on it but leaves the information readable.
 */
import { isPlanApproved, type PlanAsset, type ProjectPlan } from '@quobrix/agent-core/plan/records'
import { Box, FileText, Film, Image, Link, Music, Type } from 'lucide'
import { useState } from 'react'
import { getDesktopBridge } from '@/base/desktop-bridge'
import { errorText } from '@/base/text-error'
import { interfaceLanguage } from '@/base/translate'
import type { PlannerPort } from '@/conversation/records'
import { useCreditBalance } from '@/creation/generation/credit-balance'
import type { PlanFigures } from '@/creation/planner/plan-figures'
import { Button } from '@/ui/kit/button'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { linkHost } from './link-host'
import { returnToVersion } from './plan-edits'
import type { PlanEdit } from './use-planner-port'
import './plan-summary.css'

/**
 * Icons are made once at module level, so that their component identity is stable and React does
 * not remount them on each render.
 */
const ReferenceIcon = createIcon(Link, 'ReferenceIcon')
const FilmIcon = createIcon(Film, 'FilmIcon')
const MusicIcon = createIcon(Music, 'MusicIcon')
/**
 * The record type demands an entry for every asset kind, so a new kind fails to compile until it
 * has an icon.
 */
const ASSET_ICONS: Record<PlanAsset['kind'], IconComponent> = {
  video: FilmIcon,
  image: createIcon(Image, 'ImageIcon'),
  audio: MusicIcon,
  music: MusicIcon,
  graphic: createIcon(Box, 'GraphicIcon'),
  font: createIcon(Type, 'FontIcon'),
  document: createIcon(FileText, 'DocumentIcon'),
}

interface PlanSummaryProps {
  plan: ProjectPlan
  figures: PlanFigures
  port: PlannerPort | null
  /** Its build has begun, and nobody goes on with it. */
  isStopped: boolean
  onEdit: ((edit: PlanEdit) => void) | null
}

/** What the plan costs and rests on, the step to building it, and the ways back. */
export function PlanSummary({ plan, figures, port, isStopped, onEdit }: PlanSummaryProps) {
  const translate = useTranslate()
  // An approved plan shows the button only when its build has stopped, and then with the label to
  // resume. A plan not yet approved shows it with the label to approve.
  const isApproved = isPlanApproved(plan)
  return (
    <div className="quobrix-plan-summary">
      {(!isApproved || isStopped) && (
        <ApproveControl
          port={port}
          editable={onEdit !== null}
          credits={figures.credits}
          label={translate(isApproved ? 'planner.summary.resume' : 'planner.summary.approve')}
        />
      )}
      <PlanPrice figures={figures} />
      {plan.assets.length + plan.references.length > 0 && (
        <section>
          <h3>{translate('planner.summary.material')}</h3>
          <ul>
            {plan.assets.map(({ id, kind, title, licence }) => (
              <SummaryRow key={id} Icon={ASSET_ICONS[kind]} title={title} detail={licence} />
            ))}
            {plan.references.map(({ id, title, url }) => (
              <SummaryRow key={id} Icon={ReferenceIcon} title={title} detail={linkHost(url)} />
            ))}
          </ul>
        </section>
      )}
      <PlanVersions plan={plan} onEdit={onEdit} />
    </div>
  )
}

/** Nothing for a plan that costs nothing. A total is told only of steps that have a price. */
export function PlanPrice({ figures: { credits, unpriced } }: { figures: PlanFigures }) {
  const translate = useTranslate()
  const balance = useCreditBalance(credits)
  // Without a known balance the total stands alone; with one it is told as a part of it.
  const total =
    balance === undefined
      ? translate('planner.card.total', { count: credits })
      : translate('planner.card.totalOf', {
          count: credits,
          balance: balance.toLocaleString(interfaceLanguage()),
        })
  // With 120 credits and 2 unpriced steps both texts are shown with a dot between them. With 0
  // credits and 2 unpriced steps only the second is shown, and with 0 of both the paragraph is
  // left out.
  const told = [
    ...(credits > 0 ? [total] : []),
    ...(unpriced > 0 ? [translate('planner.unpriced', { count: unpriced })] : []),
  ]
  return told.length > 0 ? <p>{told.join(' · ')}</p> : null
}

interface ApproveControlProps {
  port: PlannerPort | null
  editable: boolean
  /** The estimate that the person sees. */
  credits: number
  label: string
}

function ApproveControl({ port, editable, credits, label }: ApproveControlProps) {
  const translate = useTranslate()
  const [isApproving, setIsApproving] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  // Approving needs both a port and a plan that may be edited.
  const isPossible = port !== null && editable
  const hasAgents = getDesktopBridge()?.agents !== undefined
  // Told in place of the hint while approving is not possible: with the desktop bridge's agents it
  // speaks of connecting, without them of having no agent.
  const missing = hasAgents ? 'planner.summary.connecting' : 'composer.noAgent.web'

  const approve = async (planner: PlannerPort) => {
    // Clears the message of an earlier attempt before the new one starts.
    setFailure(null)
    // Disables the button and changes its label until the answer is there, so a second click
    // cannot approve twice.
    setIsApproving(true)
    const result = await planner.approve(credits)
    setIsApproving(false)
    // A failure arrives as a status in the result, and its error is turned into text for the
    // alert.
    if (result.status === 'failed') setFailure(result.error ? errorText(result.error) : null)
  }
  return (
    <div className="quobrix-plan-approve">
      <Button disabled={!isPossible || isApproving} onClick={port ? () => approve(port) : undefined}>
        {isApproving ? translate('planner.approving') : label}
      </Button>
      <p>{translate(isPossible ? 'planner.summary.approveHint' : missing)}</p>
      {failure && <p role="alert">{failure}</p>}
    </div>
  )
}

function PlanVersions({ plan, onEdit }: Pick<PlanSummaryProps, 'plan' | 'onEdit'>) {
  // The list runs from the last version to the first. `toReversed` makes a copy, so the array in
  // the plan keeps its order.
  const translate = useTranslate()
  return (
    <section>
      <h3>{translate('planner.summary.versions')}</h3>
      <ol>
        {plan.versions.toReversed().map(({ version, note, content }) => {
          // The current version is marked and cannot be chosen. Another one can be, if the plan
          // may be edited and the version holds its content, which is what there is to go back to.
          const isCurrent = version === plan.version
          return (
            <li key={version}>
              <button
                type="button"
                disabled={isCurrent || !onEdit || !content}
                aria-label={isCurrent ? undefined : translate('planner.summary.restore', { version })}
                onClick={() => onEdit?.(returnToVersion(version))}
              >
                <small>v{version}</small>
                <span data-tooltip="">{note}</span>
                {isCurrent && <em>{translate('planner.summary.current')}</em>}
              </button>
            </li>
          )
        })}
      </ol>
    </section>
  )
}

function SummaryRow(props: { Icon: IconComponent; title: string; detail?: string }) {
  // The detail is left out when missing, as for an asset without a licence or a reference whose
  // link gives no host.
  const { Icon, title, detail } = props
  return (
    <li>
      <Icon size={14} />
      <span data-tooltip="">{title}</span>
      {detail && <em>{detail}</em>}
    </li>
  )
}
