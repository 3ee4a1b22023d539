import { type KeyboardEvent, useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { useFocusAfterWork } from '../../kit/cursor.ts';
import { focusWhenLost } from '../../kit/focusWhenLost.ts';
import { SendIcon } from '../../kit/icons.ts';
import { TkIconButton } from '../../kit/tool/Buttons.tsx';

interface ComposerProps {
  conversationId: string;
  text: string;
  onWrite: (text: string) => void;
  placeholder: string;
  /** The line below the field. */
  note: string;
  disabled: boolean;
  /** A proposed action waits for the user's decision. */
  hasProposal: boolean;
  /** The menu is open, and keeps the cursor while conversations are deleted in it. */
  isCovered: boolean;
  onSend: (question: string) => void;
}

export function Composer(props: ComposerProps) {
  const { conversationId, text, onWrite, placeholder, note, disabled, hasProposal, isCovered, onSend } = props;
  const { t } = useTranslation();
  const field = useRef<HTMLTextAreaElement>(null);
  useFocusAfterWork(disabled);
  useEffect(() => (hasProposal ? () => focusWhenLost(field.current) : undefined), [hasProposal]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only moves the cursor into the field when another conversation is opened
  useEffect(() => {
    if (isCovered) return;
    field.current?.focus();
    field.current?.setSelectionRange(text.length, text.length);
  }, [conversationId]);

  const question = text.trim();
  const canSend = !disabled && question !== '';
  const send = () => {
    if (canSend) onSend(question);
  };
  const onKeyDown = (event: KeyboardEvent) => {
    // While an input method is composing a word, Enter confirms the word.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return;
    event.preventDefault();
    send();
  };
  return (
    <div className="zivra-composer">
      <div className="zivra-composer__field">
        <textarea
          ref={field}
          rows={1}
          // Otherwise the browser stores the text, unencrypted.
          autoComplete="off"
          dir={text ? 'auto' : undefined}
          value={text}
          placeholder={placeholder}
          aria-label={placeholder}
          disabled={disabled}
          onChange={(event) => onWrite(event.target.value)}
          onKeyDown={onKeyDown}
        />
        <TkIconButton icon={SendIcon} label={t('tools.zivra.send')} disabled={!canSend} onClick={send} />
      </div>
      <p className="zivra-composer__note">{note}</p>
    </div>
  );
}
