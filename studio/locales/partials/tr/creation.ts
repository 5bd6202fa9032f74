/**
 * Turkish heading that asks what the user would like to create today.
 */
export const creation = { title: 'Bugün ne oluşturmak istersiniz?' }

/**
 * Named and default exports share the same object; the default adds the creation key.
 */
export default { creation }
