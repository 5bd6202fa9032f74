/*
 * Offers a new project or one of the recent ones as the place for a result, as a choice chip whose
 * value the parent form holds.
 */
import type { ProjectSummary } from '@/storage/records'
import { useTranslate } from '@/ui/kit/use-translate'
import { ChoiceChip } from './choice-chip'

/**
 * Shares one id space with the projects, so no project may have this id; forms compare against it
 * to leave `target` out.
 */
export const NEW_PROJECT = 'new'

interface TargetChipProps {
  recent: readonly ProjectSummary[]
  /** A project's id, or `NEW_PROJECT`. */
  value: string
  onChange(id: string): void
  disabled: boolean
}

/** The project that the result goes into. */
export function TargetChip({ recent, ...rest }: TargetChipProps) {
  const translate = useTranslate()
  return (
    <ChoiceChip
      label={translate('quickTools.fields.target')}
      choices={[
        { id: NEW_PROJECT, label: translate('projectTabs.newProject') },
        ...recent.map(({ id, name }) => ({ id, label: name })),
      ]}
      {...rest}
    />
  )
}
