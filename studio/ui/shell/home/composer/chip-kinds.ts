/*
 * Supplies the icons, options and labels for the chips that add settings to a request. Each option
 * carries the chips value it stands for, and chipOptionId turns a stored value back into an
 * option's id, so both directions must agree on how ids are formed. Length, frame, language and
 * look have option lists here; avatar and voice are only offered with a hosted account.
 */
import {
  AudioLines,
  Captions,
  Clapperboard,
  Clock,
  Languages,
  LayoutTemplate,
  Ratio,
  UserRound,
  Workflow,
} from 'lucide'
import { translate } from '@/base/translate'
import { FRAME_PRESETS } from '@/creation/home/frame-presets'
import type { ChipKind, RequestChips } from '@/creation/records'
import { formatDurationText } from '@/document/values/timecode'
import { captionStyleName } from '@/locales/catalogue-names'
import { hostedAccount } from '@/storage/session'
import { captionGalleryRecipes } from '@/text/captions/recipes'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { aspectRatioLabel } from '../frames'
import { spokenLanguages } from '../spoken-languages'

interface ChipOption {
  id: string
  label: string
  hint?: string
  chips: RequestChips
}

/** Seconds. */
const LENGTHS = [15, 30, 60, 90, 120, 180, 300, 600]

/**
 * The Record type demands an entry for each ChipKind, so a new kind without an icon does not
 * compile.
 */
export const CHIP_ICONS: Record<ChipKind, IconComponent> = {
  workflow: createIcon(Workflow, 'WorkflowIcon'),
  blueprint: createIcon(LayoutTemplate, 'BlueprintIcon'),
  series: createIcon(Clapperboard, 'SeriesIcon'),
  avatar: createIcon(UserRound, 'PresenterIcon'),
  voice: createIcon(AudioLines, 'VoiceIcon'),
  look: createIcon(Captions, 'LookIcon'),
  length: createIcon(Clock, 'LengthIcon'),
  frame: createIcon(Ratio, 'FrameIcon'),
  language: createIcon(Languages, 'LanguageIcon'),
}

/**
 * Functions rather than ready lists, so the labels are translated when a menu asks for them and
 * not when the module loads. A kind without an entry gets an empty list from chipOptions.
 */
const OPTIONS_OF: Partial<Record<ChipKind, () => ChipOption[]>> = {
  length: () =>
    LENGTHS.map((length) => ({ id: String(length), label: aboutLength(length), chips: { length } })),
  frame: () => [
    {
      id: 'original',
      label: translate('composer.chips.original'),
      hint: translate('composer.chips.originalHint'),
      chips: { frame: 'original' },
    },
    ...FRAME_PRESETS.map(({ id, width, height }) => ({
      id,
      label: aspectRatioLabel(width, height),
      hint: translate(`projects.frames.${id}`),
      chips: { frame: id },
    })),
  ],
  language: () =>
    spokenLanguages().map((language) => ({ id: language.code, label: language.name, chips: { language } })),
  look: () =>
    captionGalleryRecipes().map((recipe) => {
      // The name is stored beside the id, so chipValueLabel can show a chosen look without
      // searching the recipes.
      const [id, name] = [recipe.id, captionStyleName(recipe)]
      return { id, label: name, chips: { look: { id, name } } }
    }),
}

/** They have pickers of their own, with what the hosted service offers. */
const HOSTED_KINDS: readonly ChipKind[] = ['avatar', 'voice']

/** The settings that the person can add; the other kinds come with what the request starts from. */
export function settingKinds(): ChipKind[] {
  // Hosted kinds come first, then the keys in the order written in OPTIONS_OF: length, frame,
  // language, look.
  return [...(hostedAccount() ? HOSTED_KINDS : []), ...(Object.keys(OPTIONS_OF) as ChipKind[])]
}

export function chipOptions(kind: ChipKind): ChipOption[] {
  return OPTIONS_OF[kind]?.() ?? []
}

/** What the menu of the chip marks as chosen. */
export function chipOptionId(kind: ChipKind, chips: RequestChips): string | undefined {
  const value = chips[kind]
  // A length of 90 becomes '90', matching the id made by String(length) above. A frame is already
  // its id, and an unset chip stays undefined.
  if (typeof value !== 'object') return value?.toString()
  // A language is known by its code, the other object values by their id.
  return 'code' in value ? value.code : value.id
}

export function chipValueLabel(kind: ChipKind, chips: RequestChips): string | undefined {
  const value = chips[kind]
  if (typeof value === 'object') return value.name
  if (typeof value === 'number') return aboutLength(value)
  // Frames are stored as bare ids, so their label is looked up. An id that no option has is shown
  // as it stands, and an unset chip gives undefined.
  return chipOptions(kind).find(({ id }) => id === value)?.label ?? value
}

function aboutLength(seconds: number): string {
  return translate('composer.chips.about', { length: formatDurationText(seconds) })
}
