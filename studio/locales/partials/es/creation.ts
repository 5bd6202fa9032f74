/**
 * The Spanish question that heads the screen for creating something.
 */
export const creation = { title: '¿Qué quieres crear hoy?' }

export default { creation }
