/**
 * Words the library of looks, text styles, fills and saved presets. The two texts under `parts`
 * are opposites: one marks what goes into the preset, the other what stays on the clip. Direction
 * keys name the side where the movement starts, so `from-left` must read as coming from the left,
 * not going there. `noCut` states the precondition for a transition: two clips that touch.
 */
export default {
  library: {
    search: 'Buscar en la biblioteca',
    none: 'No hay resultados para «{{query}}».',
    sampleText: 'Tu título',
    newText: 'Tu texto aquí',
    noCut: 'Una transición necesita dos clips contiguos.',
    looks: 'Looks',
    saved: 'Guardadas',
    save: 'Guardar',
    rename: 'Cambiar nombre',
    savedFor: 'Se guarda',
    design: 'Diseño',
    textStyles: {
      essential: 'Esenciales',
      broadcast: 'Televisión',
      editorial: 'Editorial',
      launch: 'Lanzamiento',
      social: 'Redes sociales',
    },
    fills: {
      title: 'Fondos',
      solid: 'Color sólido',
      gradient: 'Degradado',
    },
    animated: {
      text: 'Texto',
      motion: 'Clips',
    },
    parts: {
      carried: 'Se incluye en el preajuste',
      left: 'Se queda en el clip',
    },
    direction: 'Dirección',
    directions: {
      'from-left': 'Desde la izquierda',
      'from-right': 'Desde la derecha',
      'from-top': 'Desde arriba',
      'from-bottom': 'Desde abajo',
    },
    pace: 'Ritmo',
    linear: 'Uniforme',
  },
}
