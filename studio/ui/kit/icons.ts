/*
 * Defines a few icons, each made of a single path in the box of 24 by 24 units.
 */
import { createIcon } from './icon'

/**
 * `as const` keeps tag and attributes a fixed pair, as IconDefinition asks; a plain array would
 * lose their order.
 */
const drawn = (d: string) => [['path', { d }]] as const

/** The few signs that the controls themselves carry. */
export const CheckIcon = createIcon(drawn('M5 12.5 9.5 17 19 7.5'), 'CheckIcon')
export const MinusIcon = createIcon(drawn('M6 12h12'), 'MinusIcon')
export const CloseIcon = createIcon(drawn('M6.5 6.5l11 11M17.5 6.5l-11 11'), 'CloseIcon')
export const ChevronDownIcon = createIcon(drawn('M6.5 9.5 12 15l5.5-5.5'), 'ChevronDownIcon')
export const ChevronRightIcon = createIcon(drawn('M9.5 6.5 15 12l-5.5 5.5'), 'ChevronRightIcon')
export const PipetteIcon = createIcon(
  drawn('M12.5 7.5l4 4M11.2 9.2 4.5 16v3.5H8l6.8-6.7M14 9l2.6-2.6a2.1 2.1 0 0 1 3 3L17 12'),
  'PipetteIcon',
)
