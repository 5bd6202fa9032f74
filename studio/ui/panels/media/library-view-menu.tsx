/*
 * Builds the menu that decides what the asset list shows: kind, folder, tag and order. Kind and
 * order belong to the caller and travel through view and onChange, while folder and tag are
 * written straight to the LibraryOrganizationView store. Within the menus an empty string stands
 * for no filter; it becomes undefined for the kind and null for the store on the way out.
 */
import { SlidersHorizontal } from 'lucide'
import type { AssetSort } from '@/storage/library/asset-organization'
import type { MediaKind } from '@/storage/library/media-types'
import { IconButton } from '@/ui/kit/button'
import {
  ButtonMenu,
  DropdownMenuChoices,
  DropdownMenuLabel,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { LibraryOrganizationView, useLibraryOrganization } from './library-organization-view'
import { MEDIA_KINDS } from './media-kinds'

const FilterIcon = createIcon(SlidersHorizontal, 'FilterIcon')

/**
 * The menu does not edit the query but has to carry it along, which is why a change spreads the
 * old view. A missing kind means that all kinds are listed.
 */
export interface LibraryView {
  query: string
  kind?: MediaKind
  sort: AssetSort
}

/** Which assets are listed, and in which order. */
export function LibraryViewMenu({
  view,
  onChange,
}: {
  view: LibraryView
  onChange(view: LibraryView): void
}) {
  const translate = useTranslate()
  // These are the resolved choices: a stored filter whose folder or tag is gone arrives as
  // undefined, and the menu then marks the entry that shows all.
  const { folders, tags, folder, tag } = useLibraryOrganization()
  // The setters are made once with the store, so reading them without a subscription is enough;
  // the values that change come from the hook above.
  const { setFolderFilter, setTagFilter } = LibraryOrganizationView.getState()
  const label = translate('media.library.view')
  return (
    <ButtonMenu
      button={<IconButton icon={FilterIcon} label={label} aria-pressed={view.kind !== undefined} />}
      align="end"
    >
      <DropdownMenuChoices<MediaKind | ''>
        value={view.kind ?? ''}
        options={[
          ['', translate('media.organization.showAll')],
          ...MEDIA_KINDS.map((kind) => [kind, translate(`media.type.${kind}`)] as const),
        ]}
        onChange={(kind) => onChange({ ...view, kind: kind || undefined })}
      />
      {folders.length + tags.length > 0 && <DropdownMenuSeparator />}
      <FilterMenu
        label={translate('media.organization.folder')}
        value={folder?.id}
        options={folders}
        onChange={setFolderFilter}
      />
      <FilterMenu
        label={translate('media.organization.tag')}
        value={tag}
        options={tags.map((name) => ({ id: name, label: name }))}
        onChange={setTagFilter}
      />
      <DropdownMenuSeparator />
      <DropdownMenuLabel>{translate('media.library.sort')}</DropdownMenuLabel>
      <DropdownMenuChoices
        value={view.sort}
        options={SORTS.map((sort) => [sort, translate(`media.library.sorts.${sort}`)])}
        onChange={(sort) => onChange({ ...view, sort })}
      />
    </ButtonMenu>
  )
}

/**
 * The literals are kept because the translation keys are built from them. The type check refuses
 * an unknown order but does not ask for a complete list, so a new one has to be added here by
 * hand.
 */
const SORTS = ['date', 'name', 'size'] as const satisfies readonly AssetSort[]

interface FilterMenuProps {
  label: string
  /**
   * The id of an option, or undefined when nothing is filtered.
   */
  value: string | undefined
  options: readonly { id: string; label: string }[]
  onChange(id: string | null): void
}

/** Without an option there is no menu. */
function FilterMenu({ label, value = '', options, onChange }: FilterMenuProps) {
  // Stands before the early return because hooks must run in the same order on each render, also
  // when the last option goes away.
  const translate = useTranslate()
  if (options.length === 0) return null
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{label}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        <DropdownMenuChoices
          value={value}
          options={[
            ['', translate('media.organization.showAll')],
            ...options.map(({ id, label: name }) => [id, name] as const),
          ]}
          onChange={(id) => onChange(id || null)}
        />
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
