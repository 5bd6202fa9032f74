/*
 * Puts together the less common text settings for the selected texts. Layout, appearance and font
 * settings take all of them at once, while the sections that depend on one text's own words or
 * curve appear only when a single text is selected.
 */
import type { TextItem } from '@/document/records'
import { FontSettingsSection } from './font-settings-section'
import { TextAnimatorsSection } from './text-animators-section'
import { TextAppearanceSection } from './text-appearance-section'
import { TextChangesRow } from './text-changes-row'
import { TextCounterSection } from './text-counter-section'
import { TextLayoutSection } from './text-layout-section'
import { TextMotionSection } from './text-motion-section'
import { TextPartsSection } from './text-parts-section'
import { TextPathSection } from './text-path-section'

/** What of a text is set more rarely than its typeface, size and colour. */
export function TextDetails({ items }: { items: readonly TextItem[] }) {
  // The cast assumes at least one text, so the caller must not render this for an empty selection.
  const [item, ...others] = items as readonly [TextItem, ...TextItem[]]
  const isOnly = others.length === 0
  // The path, counter and motion sections are keyed by item, so selecting another text mounts them
  // anew and resets their local state. Motion is left out while the text has a counter.
  return (
    <>
      {isOnly && <TextPartsSection item={item} />}
      <TextLayoutSection items={items} />
      <TextAppearanceSection items={items} />
      <FontSettingsSection items={items} />
      {isOnly && (
        <>
          <TextPathSection key={`path ${item.id}`} item={item} />
          <TextCounterSection key={`counter ${item.id}`} item={item} />
          <TextChangesRow item={item} />
          {!item.textCounter && <TextMotionSection key={`motion ${item.id}`} item={item} />}
          <TextAnimatorsSection item={item} />
        </>
      )}
    </>
  )
}
