import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeleteIcon, type IconComponent } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkForm } from '../../kit/tool/Field.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import { encryptWidgetSecret, type WidgetSecretRecord } from '../toolSecrets.ts';
import type { Changes } from './changes.ts';
import type { Draft } from './draft.ts';
import type { EntryToolId } from './entryStore.ts';
import type { StoredEntry } from './storedEntry.ts';
import type { ToolEntries } from './useEntries.ts';

/** A form that was opened for an entry, or for a new one. */
export interface EntryFormStart<Entry extends StoredEntry, Fields> {
  entry: Entry | null;
  /** The fields as they are in the entry. */
  opened: Fields;
  /** The same, or what was written before the window closed. */
  fields: Fields;
}

interface Work<Entry extends StoredEntry, Fields> {
  toolId: EntryToolId;
  start: EntryFormStart<Entry, Fields>;
  draft: Draft<EntryFormStart<Entry, Fields>>;
  kept: Pick<ToolEntries<Entry>, 'store' | 'secrets'>;
  /** The field that is sealed. */
  secretOf: (fields: Fields) => string;
  /** What is wrong with the fields, in words; empty when nothing is. */
  faultOf: (fields: Fields) => string;
  /** No secret when that field is as it was. */
  changeOf: (form: EntryFormStart<Entry, Fields>, newId: string, secret: WidgetSecretRecord | null) => Changes;
  words: { unableToSeal: string; unableToSave: string };
  onClose: () => void;
}

/** The state of such a form. Whatever becomes of its window, what is written in it is kept. */
export function useEntryForm<Entry extends StoredEntry, Fields>(work: Work<Entry, Fields>) {
  const { toolId, start, draft, kept, secretOf, faultOf, changeOf, words, onClose } = work;
  const [newId] = useState(() => crypto.randomUUID());
  const [fields, setFields] = useState(start.fields);
  const [message, setMessage] = useState('');
  const [isBusy, setBusy] = useState(false);
  const isDropped = useRef(false);
  useEffect(() => {
    if (fields !== start.opened) draft.keep({ ...start, fields });
  }, [draft, start, fields]);

  const close = () => {
    isDropped.current = true;
    draft.forget();
    onClose();
  };
  /** Answers what went wrong, in words; empty when nothing did, or when the user thought better of it. */
  async function save(): Promise<string> {
    const fault = faultOf(fields);
    if (fault) return fault;
    const text = secretOf(fields);
    const isNew = !start.entry || text !== secretOf(start.opened);
    const secret = isNew ? await encryptWidgetSecret(toolId, text).catch(() => null) : null;
    if (isNew && !secret) return words.unableToSeal;
    if (isDropped.current) return '';
    if (secret) kept.secrets.remember(secret, text);
    return kept.store.change(changeOf({ ...start, fields }, newId, secret)).then(
      () => '',
      () => words.unableToSave,
    );
  }
  const submit = async () => {
    setMessage('');
    setBusy(true);
    const failure = await save();
    setBusy(false);
    setMessage(failure);
    if (!failure && !isDropped.current) close();
  };
  return { fields, setFields, message, isBusy, close, submit: () => void submit() };
}

interface EntryFormProps {
  form: Pick<ReturnType<typeof useEntryForm>, 'message' | 'isBusy' | 'close' | 'submit'>;
  Icon: IconComponent;
  title: string;
  subtitle: string;
  backLabel: string;
  className?: string;
  canSave?: boolean;
  /** Absent for an entry that is not stored yet. */
  deletion: { label: string; confirmLabel: string; run: () => void } | false;
  footerNote?: ReactNode;
  children: ReactNode;
}

export function EntryForm(props: EntryFormProps) {
  const { form, Icon, title, subtitle, backLabel, className, canSave = true, deletion, footerNote, children } = props;
  const { message, isBusy, close, submit } = form;
  const { t } = useTranslation();
  const formId = useId();
  const [asksToDelete, setAsksToDelete] = useState(false);
  return (
    <TkTool
      className={className}
      header={<TkHeader Icon={Icon} title={title} subtitle={subtitle} onBack={close} backLabel={backLabel} />}
      footer={
        <>
          {deletion && (
            <TkButton
              variant={asksToDelete ? 'danger-solid' : 'danger'}
              icon={DeleteIcon}
              disabled={isBusy}
              onClick={() => {
                if (!asksToDelete) return setAsksToDelete(true);
                deletion.run();
                close();
              }}
            >
              {asksToDelete ? deletion.confirmLabel : deletion.label}
            </TkButton>
          )}
          {!asksToDelete && footerNote}
          <div className="tk-footer-actions">
            <TkButton onClick={close}>{t('common.cancel')}</TkButton>
            <TkButton variant="primary" type="submit" form={formId} busy={isBusy} disabled={!canSave}>
              {t('common.save')}
            </TkButton>
          </div>
        </>
      }
    >
      <TkForm id={formId} busy={isBusy} onSubmit={submit}>
        {children}
        <TkNotice>{message}</TkNotice>
      </TkForm>
    </TkTool>
  );
}
