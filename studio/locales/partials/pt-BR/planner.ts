/**
 * Texts for planning a video with the assistant, from the brief through approval to the
 * scene-by-scene build. phase describes the whole run and has no failure wording, while state also
 * covers waiting and failing. Both use Criando for work in progress, so keep them aligned.
 * changeDraft ends in a colon and a space because the user's own words follow it; trimming it
 * would glue them together. The script description combines a plural count with a ready-made
 * length: 5 and "0:30" give "5 cenas, 0:30". planPace takes a pace name, so steady yields "Como no
 * plano: Constante".
 */
export default {
  planner: {
    planViewLabel: 'Plano',
    back: 'Voltar ao plano',
    unpriced: '{{count}} ainda sem preço',
    approving: 'Aprovando…',
    card: {
      total: 'Total: cerca de {{count}} créditos',
      totalOf: 'Total: cerca de {{count}} créditos de {{balance}}',
      building: 'Criando · {{ready}} de {{total}} prontos',
      change: 'Alterar pelo chat',
      changeDraft: 'Altere o plano: ',
      run: 'Executar plano',
    },
    tabsLabel: 'Planejar e editar',
    tabs: {
      plan: 'Plano',
      editor: 'Editor',
    },
    editor: {
      loading: 'O editor ainda está carregando',
    },
    phase: {
      planning: 'Planejando',
      building: 'Criando',
      built: 'Criado',
    },
    brief: {
      goal: 'Objetivo',
      audience: 'Público',
      look: 'Visual',
      voice: 'Voz',
      music: 'Música',
      bpm: '{{count}} BPM',
    },
    voiceKind: {
      person: 'Sua própria voz',
      none: 'Sem voz',
    },
    voice: {
      play: 'Reproduzir uma amostra de {{name}}',
      stop: 'Parar a amostra de {{name}}',
      failed: 'Não foi possível reproduzir a amostra',
    },
    music: {
      'built-in': 'Música incluída',
      generated: 'Música gerada',
      library: 'Da sua mídia',
      none: 'Sem música',
    },
    pacing: {
      calm: 'Calmo',
      steady: 'Constante',
      brisk: 'Ágil',
    },
    script: {
      description_one: '{{count}} cena, {{length}}',
      description_other: '{{count}} cenas, {{length}}',
      target: 'de {{count}} s',
      voice: 'Voz',
      narration: 'Narração da cena {{number}}',
      noNarration: 'Sem narração',
      onScreen: 'Na tela',
      speed: '{{number}} palavras/s',
    },
    direction: {
      planVoice: 'Como no plano: {{name}}',
      pace: 'Ritmo',
      paceOf: 'Ritmo da cena {{number}}',
      planPace: 'Como no plano: {{pace}}',
    },
    none: {
      title: 'Ainda não há plano',
      text: 'Peça um vídeo ao assistente e o plano aparece aqui cena por cena, para você alterar e aprovar.',
    },
    visual: {
      footage: 'Filmagem',
      stock: 'Banco de vídeos',
      generated: 'Gerado',
      avatar: 'Apresentador',
      'code-layer': 'Gráfico',
    },
    comment: {
      add: 'Comentar',
      label: 'Comentário sobre as palavras marcadas',
      placeholder: 'O que deve mudar?',
      refused:
        'Este plano já tem {{count}} comentários em aberto. Peça antes ao assistente que resolva alguns.',
    },
    sources: {
      label: 'Fontes',
    },
    wordings: {
      narration: 'Outras palavras para dizer',
      onScreenText: 'Outras palavras na tela',
      beat: 'Outros nomes para a cena',
    },
    outlines: {
      title: 'Roteiros para escolher',
      take: 'Usar “{{title}}”',
      use: 'Usar este roteiro',
    },
    state: {
      making: 'Criando',
      queued: 'Aguardando',
      ready: 'Pronto',
      failed: 'Falhou',
    },
    summary: {
      approve: 'Aprovar e criar',
      approveHint: 'O agente cria o vídeo cena por cena. Você ainda pode alterar tudo.',
      connecting: 'Conectando ao agente…',
      material: 'Material',
      versions: 'Versões',
      restore: 'Voltar à versão {{version}}',
      current: 'Atual',
    },
    dock: {
      label: 'Sugestões',
      suggestions: {
        shorter: 'Deixe mais curto',
        hook: 'Dê um começo mais forte',
        simpler: 'Use palavras mais simples',
        faster: 'Deixe mais rápido',
      },
    },
  },
}
