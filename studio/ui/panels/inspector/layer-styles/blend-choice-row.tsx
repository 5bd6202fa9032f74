/*
 * Draws a labelled dropdown of blend modes under translated group headings. GROUPS sets the order
 * of both headings and entries, since Object.entries keeps the order in which these keys are
 * written. The row holds no choice of its own: it shows the value it is given and hands a new one
 * to onChange, so the caller must store it and pass it back.
 */
import type { PaintBlendMode } from '@/document/records'
import {
  CompactSelectTrigger,
  Select,
  SelectContent,
  SelectGroup,
  SelectItem,
  SelectLabel,
} from '@/ui/kit/select'
import { useTranslate } from '@/ui/kit/use-translate'
import { PropertyRow } from '../property-rows'

/** As they are grouped where pictures are made. */
const GROUPS: Readonly<Record<string, readonly PaintBlendMode[]>> = {
  normal: ['normal', 'dissolve', 'dancing-dissolve'],
  darken: [
    ...(['darken', 'multiply', 'color-burn', 'classic-color-burn'] as const),
    ...(['linear-burn', 'darker-color'] as const),
  ],
  lighten: [
    ...(['lighten', 'screen', 'color-dodge', 'classic-color-dodge'] as const),
    ...(['linear-dodge', 'lighter-color'] as const),
  ],
  contrast: [
    ...(['overlay', 'soft-light', 'hard-light', 'vivid-light'] as const),
    ...(['linear-light', 'pin-light', 'hard-mix'] as const),
  ],
  difference: ['difference', 'classic-difference', 'exclusion', 'subtract', 'divide'],
  color: ['hue', 'saturation', 'color', 'luminosity'],
}

interface BlendChoiceRowProps {
  label: string
  /**
   * 'mixed' is for layers that differ. It is not an entry of GROUPS, so picking from the list
   * cannot produce it.
   */
  value: PaintBlendMode | 'mixed'
  onChange(mode: PaintBlendMode): void
}

export function BlendChoiceRow({ label, value, onChange }: BlendChoiceRowProps) {
  const translate = useTranslate()
  // Because 'mixed' matches no entry, it is swapped out before it reaches Select, and the trigger
  // carries the translated word as its placeholder. The guard on mode keeps a falsy value from
  // being passed on as a blend mode.
  return (
    <PropertyRow label={label}>
      <Select
        value={value === 'mixed' ? '' : value}
        onValueChange={(mode) => mode && onChange(mode as PaintBlendMode)}
      >
        <CompactSelectTrigger aria-label={label} placeholder={translate('editor.shapeSection.mixed')} />
        <SelectContent>
          {Object.entries(GROUPS).map(([group, modes]) => (
            <SelectGroup key={group}>
              <SelectLabel>{translate(`editor.layerStyles.blendGroups.${group}`)}</SelectLabel>
              {modes.map((mode) => (
                <SelectItem key={mode} value={mode}>
                  {translate(`editor.blendModes.${mode}`)}
                </SelectItem>
              ))}
            </SelectGroup>
          ))}
        </SelectContent>
      </Select>
    </PropertyRow>
  )
}
