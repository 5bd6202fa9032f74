/**
 * Spanish names for the solids and lights of a 3D scene.
 */
const scene3d = { create: { solids: 'Sólidos', lights: 'Luces' } }

export default { scene3d }
