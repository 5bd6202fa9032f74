/**
 * The one line shown while the studio opens.
 */
export const onboarding = {
  checking: 'Opening Studio…',
}

export default { onboarding }
