/**
 * Words the video planner, where a plan is drafted, changed through chat or comments, approved and
 * then built scene by scene. The `phase` texts follow that course, while `state` describes a
 * single item from waiting to ready or failed. `changeDraft` ends in a colon and a space so that
 * typed words can follow directly; trimming it would join them to the colon. In `script`, `count`
 * picks the plural and `length` arrives as finished text: 1 and "0:30" give "1 escena, 0:30".
 * `totalOf` adds the balance, so 40 and 100 give "Total: unos 40 créditos de 100".
 */
export default {
  planner: {
    planViewLabel: 'Plan',
    back: 'Volver al plan',
    unpriced: '{{count}} aún sin precio',
    approving: 'Aprobando…',
    card: {
      total: 'Total: unos {{count}} créditos',
      totalOf: 'Total: unos {{count}} créditos de {{balance}}',
      building: 'Creando · {{ready}} de {{total}} listos',
      change: 'Cambiar por chat',
      changeDraft: 'Cambia el plan: ',
      run: 'Ejecutar plan',
    },
    tabsLabel: 'Planificar y editar',
    tabs: {
      plan: 'Plan',
      editor: 'Editor',
    },
    editor: {
      loading: 'El editor todavía se está cargando',
    },
    phase: {
      planning: 'Planificando',
      building: 'Creando',
      built: 'Creado',
    },
    brief: {
      goal: 'Objetivo',
      audience: 'Público',
      look: 'Estética',
      voice: 'Voz',
      music: 'Música',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: 'Tu propia voz',
      none: 'Sin voz',
    },
    voice: {
      play: 'Reproducir una muestra de {{name}}',
      stop: 'Detener la muestra de {{name}}',
      failed: 'No se pudo reproducir la muestra',
    },
    music: {
      'built-in': 'Música incluida',
      generated: 'Música generada',
      library: 'De tus recursos',
      none: 'Sin música',
    },
    pacing: {
      calm: 'Tranquilo',
      steady: 'Constante',
      brisk: 'Ágil',
    },
    script: {
      description_one: '{{count}} escena, {{length}}',
      description_other: '{{count}} escenas, {{length}}',
      target: 'de {{count}} s',
      voice: 'Voz',
      narration: 'Narración de la escena {{number}}',
      noNarration: 'Sin narración',
      onScreen: 'En pantalla',
      speed: '{{number}} palabras/s',
    },
    direction: {
      planVoice: 'Como en el plan: {{name}}',
      pace: 'Ritmo',
      paceOf: 'Ritmo de la escena {{number}}',
      planPace: 'Como en el plan: {{pace}}',
    },
    none: {
      title: 'Aún no hay plan',
      text: 'Pide un vídeo al asistente y su plan aparecerá aquí escena por escena, para que lo cambies y lo apruebes.',
    },
    visual: {
      footage: 'Metraje',
      stock: 'Vídeo de archivo',
      generated: 'Generado',
      avatar: 'Presentador',
      'code-layer': 'Gráfico',
    },
    comment: {
      add: 'Comentar',
      label: 'Comentario sobre las palabras marcadas',
      placeholder: '¿Qué debería cambiar?',
      refused:
        'Este plan ya tiene {{count}} comentarios abiertos. Pide antes al asistente que resuelva algunos.',
    },
    sources: {
      label: 'Fuentes',
    },
    wordings: {
      narration: 'Otras palabras para decir',
      onScreenText: 'Otras palabras en pantalla',
      beat: 'Otros nombres para la escena',
    },
    outlines: {
      title: 'Esquemas para elegir',
      take: 'Usar «{{title}}»',
      use: 'Usar este esquema',
    },
    state: {
      making: 'Creando',
      queued: 'En espera',
      ready: 'Listo',
      failed: 'Error',
    },
    summary: {
      approve: 'Aprobar y crear',
      approveHint: 'El agente crea el video escena por escena. Podrás seguir cambiándolo todo.',
      connecting: 'Conectando con el agente…',
      material: 'Material',
      versions: 'Versiones',
      restore: 'Volver a la versión {{version}}',
      current: 'Actual',
    },
    dock: {
      label: 'Sugerencias',
      suggestions: {
        shorter: 'Hazlo más corto',
        hook: 'Dale un comienzo más potente',
        simpler: 'Usa palabras más sencillas',
        faster: 'Hazlo más rápido',
      },
    },
  },
}
