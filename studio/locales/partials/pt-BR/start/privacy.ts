/**
 * Brazilian Portuguese texts for asking permission to send data and for reporting a problem. The
 * errors, agent and usage labels are paired with descriptions that tell users what is sent. These
 * sentences are promises: the prompt says media, projects and written text are not sent, so a
 * change in what is collected needs a change here. The report's withMessages option covers
 * conversation text separately.
 */
export default {
  privacy: {
    prompt: {
      title: 'Quer ajudar a melhorar o Quobrix Studio?',
      description:
        'Com a sua permissão, o Studio envia o seguinte a quem o desenvolve. Ele nunca envia sua mídia, seus projetos nem o que você escreve.',
      notNow: 'Agora não',
      allowAll: 'Permitir',
    },
    errors: 'Relatórios de erros',
    errorsDescription: 'O que deu errado e em que parte do programa, sem nomes de arquivos nem endereços.',
    agent: 'Qualidade do assistente',
    agentDescription: 'Quais ferramentas o assistente usou e se funcionaram.',
    usage: 'Uso',
    usageDescription: 'Quais recursos são usados e com que rapidez funcionam.',
    report: {
      send: 'Enviar relatório',
      title: 'Relatar um problema',
      description: 'O relatório contém as etapas do pedido que falhou, sem nomes de arquivos e de pessoas.',
      note: 'O que deu errado?',
      withMessages: 'Incluir o que foi escrito na conversa',
      sent: 'Obrigado. O relatório foi enviado.',
      failed: 'Não foi possível enviar o relatório',
    },
  },
}
