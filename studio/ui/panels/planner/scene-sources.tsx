/*
 * Shows which references of a plan support one scene, as a row of chips with the facts in their
 * tooltips. `SceneSources` narrows the references down to the scene and passes each with its
 * matching facts to `SourceChip`, which chooses between a link and plain text.
 */
import type { PlanReference, ProjectPlan } from '@quobrix/agent-core/plan/records'
import { ExternalLink } from 'lucide'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { linkHost } from './link-host'

const LinkIcon = createIcon(ExternalLink, 'LinkIcon')

/** Where the facts of a scene come from. */
export function SceneSources({ plan, sceneId }: { plan: ProjectPlan; sceneId: string }) {
  const translate = useTranslate()
  const sources = plan.references.flatMap((reference) => {
    // One fact can name several scenes, so a reference may appear under more than one of them,
    // each time with that scene's facts.
    const facts = reference.facts.filter(({ sceneIds }) => sceneIds.includes(sceneId))
    return facts.length > 0 ? [{ reference, facts: facts.map(({ text }) => text) }] : []
  })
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
  const host = linkHost(url)
  const heading = host ? `${title} · ${host}` : title
  const tooltip = [heading, ...facts].join('\n')
  // Without a host there is nothing to link to, but the facts stay readable in the tooltip.
  if (!host) {
    return (
      <span className="quobrix-plan-source" data-tooltip={tooltip}>
        <span>{title}</span>
      </span>
    )
  }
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
