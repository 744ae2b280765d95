/*
 * Fills the assistant's place until a conversation begins, with a name, a subtitle and a row of
 * cards. A click on a card hands a ready-made message to onSend, in the language that is current
 * at that moment. Titles come from the message catalogue by key, while the messages are kept here
 * in both languages.
 */
import { Bot } from 'lucide-react';
import { type BilingualText, useInLocale } from '../texts/bilingual_text';
import { useMessages } from '../texts/message_formatter';
import type { MessageKey } from '../texts/message_keys';
import './welcome_screen.css';

interface QuickCard {
  titleKey: MessageKey;
  /** The message that the card sends to the assistant. */
  message: BilingualText;
}

/**
 * titleKey is also the React key, so no two cards may share one. The test ids follow the position,
 * starting at assistant-quick-card-1, so reordering the cards changes which one a test finds.
 */
const quickCards: readonly QuickCard[] = [
  {
    titleKey: 'daemonAssistant.quickCard1Title',
    message: {
      zh: '帮我梳理一下当前有哪些关键待办和需要推进的事项',
      en: 'Go through what is on my plate: which to-dos matter most, and what needs a push?',
    },
  },
  {
    titleKey: 'daemonAssistant.quickCard2Title',
    message: {
      zh: '我想起草一份业务方案，需要你协助我理清架构和要点',
      en: 'I want to draft a business proposal. Help me work out its structure and main points.',
    },
  },
  {
    titleKey: 'daemonAssistant.quickCard3Title',
    message: {
      zh: '请检索一下当前空间沉淀了哪些核心规则和长期记忆',
      en: 'Look up which core rules and long-term memories this space has gathered.',
    },
  },
  {
    titleKey: 'daemonAssistant.quickCard4Title',
    message: {
      zh: '我想组建一支专业的协作小队，请根据我的需求推荐角色分工',
      en: 'I want to put together a team of experts. Suggest roles that fit what I need.',
    },
  },
];

interface WelcomeScreenProps {
  name: string;
  /**
   * Disables all cards together, for times when a message could not be sent.
   */
  isDisabled: boolean;
  onSend(text: string): void;
}

/** In place of a conversation that has not begun. */
export function WelcomeScreen({ name, isDisabled, onSend }: WelcomeScreenProps) {
  const t = useMessages();
  // Picks the Chinese or the English text of a card's message.
  const inLocale = useInLocale();
  return (
    <section className="assistant-welcome">
      <span className="assistant-welcome-mark" data-testid="assistant-avatar-icon">
        <Bot aria-hidden />
      </span>
      <h2 data-testid="assistant-empty-title">{name}</h2>
      <p data-testid="assistant-empty-subtitle">{t('daemonAssistant.subtitle')}</p>
      <ul>
        {quickCards.map(({ titleKey, message }, index) => (
          <li key={titleKey}>
            <button
              type="button"
              data-testid={`assistant-quick-card-${index + 1}`}
              disabled={isDisabled}
              onClick={() => onSend(inLocale(message))}
            >
              {t(titleKey)}
            </button>
          </li>
        ))}
      </ul>
    </section>
  );
}
