/*
 * Tells why a scene was found: signalTones turns the signals of a match into tones, and
 * SignalBadge draws one tone as icon, word and tooltip.
 */
import { Award, Image, Palette, Sparkles, TextSearch } from 'lucide'
import type { SemanticMatch } from '@/storage/library/scene-search'
import { createIcon, type IconComponent } from '@/ui/kit/icon'
import { useTranslate } from '@/ui/kit/use-translate'

type SignalTone = 'keyword' | 'text' | 'visual' | 'palette' | 'top'

/**
 * The Record type demands an icon for each tone, so a new tone without one does not compile.
 */
const ICONS: Record<SignalTone, IconComponent> = {
  keyword: createIcon(TextSearch, 'KeywordIcon'),
  text: createIcon(Sparkles, 'MeaningIcon'),
  visual: createIcon(Image, 'PictureIcon'),
  palette: createIcon(Palette, 'PaletteIcon'),
  top: createIcon(Award, 'BestIcon'),
}

/** Why a scene was found. */
export function SignalBadge({ tone }: { tone: SignalTone }) {
  const translate = useTranslate()
  const Icon = ICONS[tone]
  return (
    <span
      className="quobrix-signal-badge"
      data-tone={tone}
      data-tooltip={translate(`sceneBrowser.hints.${tone}`)}
    >
      <Icon size={10} />
      {translate(`sceneBrowser.signals.${tone}`)}
    </span>
  )
}

/**
 * The caller decides what is best; the rest comes from the signals. A best match with
 * keywordMatched, a textScore of 0.2 and an imageScore of 0.6 gives 'top', 'keyword' and 'visual'.
 * Of text and picture only the stronger is named, the text on a tie.
 */
export function signalTones({ signals }: SemanticMatch, isBest: boolean): SignalTone[] {
  // A missing score counts as 0, which alone earns no tone.
  const { keywordMatched, textScore = 0, imageScore = 0, colorMatch, paletteDistance } = signals
  return [
    ...(isBest ? (['top'] as const) : []),
    ...(keywordMatched ? (['keyword'] as const) : []),
    ...(textScore > 0 && textScore >= imageScore ? (['text'] as const) : []),
    ...(imageScore > textScore ? (['visual'] as const) : []),
    ...(colorMatch !== undefined || paletteDistance !== undefined ? (['palette'] as const) : []),
  ]
}
