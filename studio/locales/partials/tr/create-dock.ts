/**
 * Turkish labels for the solids and lights groups when creating 3D objects.
 */
const scene3d = { create: { solids: 'Katılar', lights: 'Işıklar' } }

/**
 * Wrapping keeps the path scene3d.create.solids instead of a bare create.
 */
export default { scene3d }
