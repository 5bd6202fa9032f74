import { SlidersHorizontal } from 'lucide'
import type { AssetSort } from '@/storage/library/asset-organization'
import type { MediaKind } from '@/storage/library/media-types'
import { Button } from '@/ui/kit/button'
import {
  DropdownMenu,
  DropdownMenuContent,
  DropdownMenuLabel,
  DropdownMenuRadioGroup,
  DropdownMenuRadioItem,
  DropdownMenuSeparator,
  DropdownMenuSub,
  DropdownMenuSubContent,
  DropdownMenuSubTrigger,
  DropdownMenuTrigger,
} from '@/ui/kit/dropdown-menu'
import { createIcon } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'
import { LibraryOrganizationView, useLibraryOrganization } from './library-organization-view'
import { MEDIA_KINDS } from './media-kinds'

const FilterIcon = createIcon(SlidersHorizontal, 'FilterIcon')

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
  const { folders, tags, folder, tag } = useLibraryOrganization()
  const { setFolderFilter, setTagFilter } = LibraryOrganizationView.getState()
  const label = translate('media.library.view')
  return (
    <DropdownMenu>
      <DropdownMenuTrigger asChild>
        <Button
          variant="ghost"
          size="icon-xs"
          aria-label={label}
          aria-pressed={view.kind !== undefined}
          data-tooltip={label}
        >
          <FilterIcon />
        </Button>
      </DropdownMenuTrigger>
      <DropdownMenuContent align="end">
        <DropdownMenuRadioGroup
          value={view.kind ?? ''}
          onValueChange={(kind) => onChange({ ...view, kind: (kind || undefined) as MediaKind | undefined })}
        >
          <DropdownMenuRadioItem value="">{translate('media.organization.showAll')}</DropdownMenuRadioItem>
          {MEDIA_KINDS.map((kind) => (
            <DropdownMenuRadioItem key={kind} value={kind}>
              {translate(`media.type.${kind}`)}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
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
        <DropdownMenuRadioGroup
          value={view.sort}
          onValueChange={(sort) => onChange({ ...view, sort: sort as AssetSort })}
        >
          {SORTS.map((sort) => (
            <DropdownMenuRadioItem key={sort} value={sort}>
              {translate(`media.library.sorts.${sort}`)}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuContent>
    </DropdownMenu>
  )
}

const SORTS = ['date', 'name', 'size'] as const satisfies readonly AssetSort[]

interface FilterMenuProps {
  label: string
  value: string | undefined
  options: readonly { id: string; label: string }[]
  onChange(id: string | null): void
}

/** Without an option there is no menu. */
function FilterMenu({ label, value = '', options, onChange }: FilterMenuProps) {
  const translate = useTranslate()
  if (options.length === 0) return null
  return (
    <DropdownMenuSub>
      <DropdownMenuSubTrigger>{label}</DropdownMenuSubTrigger>
      <DropdownMenuSubContent>
        <DropdownMenuRadioGroup value={value} onValueChange={(id) => onChange(id || null)}>
          <DropdownMenuRadioItem value="">{translate('media.organization.showAll')}</DropdownMenuRadioItem>
          {options.map((option) => (
            <DropdownMenuRadioItem key={option.id} value={option.id}>
              {option.label}
            </DropdownMenuRadioItem>
          ))}
        </DropdownMenuRadioGroup>
      </DropdownMenuSubContent>
    </DropdownMenuSub>
  )
}
