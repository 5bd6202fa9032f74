/**
 * Texts for the preview canvas: on-image handles, drawing and recording tools, the source monitor
 * and the scopes. Many messages explain why an edit is refused. An animated path lets points move
 * but not be added or removed, and a motion sketch cannot record while X and Y hold keyframes of
 * their own. The compass keys of effectWindow stand for screen edges, so north reads Borda
 * superior. applyToProjectLabel repeats the shorter text but names the captions, which makes it
 * understandable without its surroundings. Numbers are inserted as given: row 2 and column 3 give
 * "Linha 2, coluna 3".
 */
export default {
  preview: {
    behind: 'A imagem está sendo carregada',
    zoom: {
      auto: 'Ajustar',
      tooltip: 'Zoom: {{label}}',
      ariaLabel: 'Zoom da visualização: {{label}}',
    },
    liquify: {
      brush: 'Pincel de dissolver',
      full: 'Este efeito não comporta mais traços. Adicione outro Liquify para continuar.',
    },
    meshWarp: {
      point: 'Linha {{row}}, coluna {{column}}',
    },
    motionSketch: {
      separated: 'X e Y têm quadros-chave próprios. Apague-os para gravar um caminho.',
      tooShort: 'Nada foi gravado. Continue arrastando durante a reprodução.',
      start: 'Esboçar movimento',
      hint: 'Arraste a camada durante a reprodução para gravar o caminho dela.',
    },
    graphicParts: {
      typeWords: 'Palavras',
      leave: 'Sair das partes',
    },
    captions: {
      safeTop: 'seguro acima',
      safeBottom: 'seguro abaixo',
      applyToProject: 'Aplicar a posição ao projeto inteiro',
      applyToProjectLabel: 'Aplicar a posição das legendas ao projeto inteiro',
    },
    motionPath: {
      key: 'Posição no quadro {{frame}}',
      tangent: 'Curva no quadro {{frame}}',
    },
    path: {
      edit: 'Pontos do caminho',
      draw: 'Desenhar uma forma',
      drawHint: 'Clique para definir pontos. Clique no primeiro para fechar a forma.',
      topology: 'O caminho está animado: os pontos podem ser movidos, mas não adicionados nem removidos.',
      frame:
        'O caminho está animado e não aceita um quadro-chave aqui. Leve o indicador de reprodução para dentro do clipe, fora das transições.',
    },
    pointOfInterest: 'Ponto de interesse',
    puppet: {
      addPin: 'Adicionar um pino',
      pin: 'Pino {{number}}',
    },
    effectWindow: {
      center: 'Centro da janela',
      rotation: 'Girar a janela',
      east: 'Borda direita',
      west: 'Borda esquerda',
      north: 'Borda superior',
      south: 'Borda inferior',
    },
    trim: {
      in: 'ENTRADA',
      out: 'SAÍDA',
    },
    blocked: {
      trackLocked: 'A faixa desta camada está bloqueada',
      driven: 'Uma expressão ou um vínculo move esta camada',
    },
    source: {
      label: 'Monitor de origem',
      open: 'Abrir no monitor de origem',
      range: 'Duração marcada',
      insert: 'Inserir no indicador de reprodução',
      overwrite: 'Sobrescrever no indicador de reprodução',
    },
    sourceEdit: {
      inserted: 'Clipe inserido',
      overwritten: 'Clipe sobrescrito',
    },
    scopes: {
      title: 'Escopos',
      close: 'Fechar escopos',
    },
  },
}
