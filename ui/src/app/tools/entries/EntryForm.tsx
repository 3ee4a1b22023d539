import { type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { DeleteIcon, type IconComponent } from '../../kit/icons.ts';
import { TkButton } from '../../kit/tool/Buttons.tsx';
import { TkForm } from '../../kit/tool/Field.tsx';
import { TkHeader, TkTool } from '../../kit/tool/Frame.tsx';
import { TkNotice } from '../../kit/tool/Messages.tsx';
import type { Draft } from './draft.ts';
import type { StoredEntry } from './storedEntry.ts';

/** A form that was opened for an entry, or for a new one. */
export interface EntryFormStart<Entry extends StoredEntry, Fields> {
  entry: Entry | null;
  /** The fields as they are in the entry. */
  opened: Fields;
  /** The same, or what was written before the window closed. */
  fields: Fields;
}

interface Work<Start extends EntryFormStart<StoredEntry, unknown>> {
  start: Start;
  draft: Draft<Start>;
  /** Answers what went wrong, in words; empty when nothing did. It may find that the user thought better of it. */
  save: (form: Start, isDropped: () => boolean) => Promise<string>;
  onClose: () => void;
}

/** The state of such a form. Whatever becomes of its window, what is written in it is kept. */
export function useEntryForm<Start extends EntryFormStart<StoredEntry, unknown>>(work: Work<Start>) {
  const { start, draft, save, onClose } = work;
  const [fields, setFields] = useState<Start['fields']>(start.fields);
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
  const submit = async () => {
    setMessage('');
    setBusy(true);
    const failure = await save({ ...start, fields }, () => isDropped.current);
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
