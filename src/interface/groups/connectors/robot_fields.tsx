/*
 * Draws the part of a connector's form that settles which robot it speaks through, with
 * RobotFields choosing the field set by kind. Robots, typed credentials and the chosen key live in
 * the picker's store and the pairing code in editor.qr.state; the components hold no state of
 * their own, so nothing typed is lost when they unmount. Inputs write through picker.enter, and
 * the picker's settle later reads those same credentials. Both field sets show a list once robots
 * are known and none is being added, and the entry form otherwise.
 */
import { useStore } from '@nanostores/react';
import { ExternalLink, QrCode } from 'lucide-react';
import type { ReactNode } from 'react';
import { openExternal } from '../../data/clipboard_operations';
import { Badge } from '../../design/badge';
import { Button } from '../../design/button';
import { ChoiceButtons } from '../../design/choice_buttons';
import { FormField } from '../../design/form_field';
import { Input } from '../../design/input';
import { LoadingLine } from '../../design/loading_line';
import { ErrorLine } from '../../design/message_lines';
import { toastError } from '../../design/notify';
import type { ConnectorEditorStore } from './connector_editor_store';
import { useConnectorTexts } from './connector_texts';
import { type ConnectorRobot, type RobotPicker, robotKey } from './robot_picker';

/**
 * Indexed by what picker.stateOf answers, so a state added to the picker needs an entry here, and
 * one in texts.robotStates too.
 */
const STATE_VARIANTS = { mounted: 'secondary', disabled: 'warning', ready: 'success' } as const;

interface LinkButtonProps {
  testid?: string;
  onClick(): void;
  children: ReactNode;
}

const LinkButton = (props: LinkButtonProps) => (
  <Button variant="link" size="xs" className="h-auto self-start px-none" {...props} />
);

interface RobotListProps {
  picker: RobotPicker;
  heading: string;
  addLabel: string;
  describe(robot: ConnectorRobot): ReactNode;
}

/**
 * Each picker passes its own wording and its own describe, while the rules for choosing are the
 * same. Test ids begin with picker.kind, which keeps the two messengers' lists apart.
 */
function RobotList({ picker, heading, addLabel, describe }: RobotListProps) {
  const texts = useConnectorTexts();
  const { robots, chosenKey } = useStore(picker.state);
  return (
    <div className="flex flex-col gap-item-gap">
      <div className="flex items-center justify-between">
        <span className="font-medium text-sm">{heading}</span>
        <LinkButton testid={`${picker.kind}-add-credential`} onClick={picker.startAdding}>
          {addLabel}
        </LinkButton>
      </div>
      <div className="flex flex-col gap-stack">
        {robots.map((robot, index) => {
          // The trimmed id, or the trimmed appId where the id is blank; a robot with neither gets
          // an empty key.
          const key = robotKey(robot);
          // A robot that another connector uses is 'mounted' even if it is also switched off. One
          // without a key, or with enabled set to false, is 'disabled'. A missing enabled counts
          // as switched on.
          const state = picker.stateOf(robot);
          // The index stands in as React key for robots without a key of their own. The test for
          // an empty key matters because chosenKey is also empty while nothing is chosen, and such
          // a robot would then look pressed. The disabled attribute is what holds back a robot
          // with enabled set to false, since picker.choose turns away just the keyless and the
          // mounted ones.
          return (
            <button
              key={key || index}
              type="button"
              data-testid={`${picker.kind}-robot-option`}
              aria-pressed={key !== '' && key === chosenKey}
              disabled={state !== 'ready'}
              onClick={() => picker.choose(robot)}
              className="flex items-center gap-item-gap rounded-lg border border-border-subtle bg-card px-card-compact py-card-pad-sm text-left text-sm outline-none transition-colors hover:border-accent-border focus-visible:ring-2 focus-visible:ring-ring disabled:text-disabled-foreground disabled:hover:border-border-subtle aria-pressed:border-ring aria-pressed:bg-accent/half"
            >
              <span className="min-w-none flex-1 truncate">{describe(robot)}</span>
              <Badge variant={STATE_VARIANTS[state]} size="2xs">
                {texts.robotStates[state]}
              </Badge>
            </button>
          );
        })}
      </div>
    </div>
  );
}

function ZuliFields({ picker }: { picker: RobotPicker }) {
  const texts = useConnectorTexts();
  const { robots, isAdding, credentials } = useStore(picker.state);
  // The opposite of the picker's isEntering, and the two must stay so: isBlocked and settle use
  // that test to decide whether typed credentials or the chosen key count. If they differed, the
  // user could see a list while the save judged the form.
  if (!isAdding && robots.length > 0) {
    return (
      <RobotList
        picker={picker}
        heading={texts.chooseZuliRobot}
        addLabel={texts.addZuliRobot}
        describe={({ name, appId }) => `${name || texts.zuliRobot} · ${appId ?? ''}`}
      />
    );
  }
  // Going back by stopAdding leaves the typed credentials in the store, so they reappear when the
  // form is opened again. Without any robots the link is left out, as there is no list to return
  // to.
  return (
    <>
      <FormField label="App ID">
        <Input
          autoComplete="off"
          placeholder={texts.appIdPlaceholder}
          value={credentials.appId}
          onValueChange={(appId) => picker.enter({ appId })}
        />
      </FormField>
      <FormField label="Zuli Access Token">
        <Input
          type="password"
          autoComplete="off"
          placeholder="User / Robot Access Token"
          value={credentials.secret}
          onValueChange={(secret) => picker.enter({ secret })}
        />
      </FormField>
      {robots.length > 0 && <LinkButton onClick={picker.stopAdding}>{texts.backToRobots}</LinkButton>}
    </>
  );
}

function PairingButton({ editor }: { editor: ConnectorEditorStore }) {
  const texts = useConnectorTexts();
  const { isGenerating } = useStore(editor.qr.state);
  return (
    <Button
      variant="outline"
      testid="feishu-qr-start-btn"
      disabled={isGenerating}
      onClick={editor.startPairing}
    >
      <QrCode aria-hidden />
      {isGenerating ? texts.makingCode : texts.scan}
    </Button>
  );
}

/**
 * An empty error is returned as it is, and React draws nothing for it.
 */
function PairingError({ editor }: { editor: ConnectorEditorStore }) {
  const { error } = useStore(editor.qr.state);
  return error && <ErrorLine testid="feishu-qr-error">{error}</ErrorLine>;
}

/**
 * Has two faces: an invitation to scan until a code exists, then the code with its hints. The
 * error line stands in both, so a failed attempt to renew a code shows beside the old one.
 */
function Pairing({ editor }: { editor: ConnectorEditorStore }) {
  const texts = useConnectorTexts();
  const { code, secondsLeft, isGenerating } = useStore(editor.qr.state);
  if (!code) {
    return (
      <div className="flex flex-col items-start gap-item-gap rounded-lg border border-border-subtle bg-muted/subtle p-card-compact">
        <PairingButton editor={editor} />
        <p className="text-muted-foreground text-xs">{texts.scanBenefit}</p>
        <PairingError editor={editor} />
      </div>
    );
  }
  // secondsLeft is compared with null, not tested for truth, so the waiting badge still shows at
  // 0. The pair code and the address are optional, and each missing one just drops its element.
  // Opening the address can fail, which ends in a toast.
  return (
    <div className="flex flex-col gap-card-gap rounded-lg border border-border-subtle bg-muted/subtle p-card-compact">
      <div className="flex gap-panel">
        <img
          data-testid="feishu-qr-image"
          src={code.image}
          alt={texts.codeAlt}
          className="size-qr-code shrink-0 rounded-md bg-white p-card-pad-sm"
        />
        <div className="flex min-w-none flex-1 flex-col items-start gap-item-gap">
          {secondsLeft !== null && (
            <Badge variant="info" size="2xs" testid="feishu-qr-polling">
              {texts.waitingForScan}
            </Badge>
          )}
          {code.pairCode && (
            <Badge variant="outline" size="2xs" className="select-text">
              {texts.pairCode(code.pairCode)}
            </Badge>
          )}
          <p className="text-muted-foreground text-xs leading-relaxed">{texts.scanHint}</p>
          {code.address && (
            <Button
              variant="outline"
              size="xs"
              testid="feishu-qr-open-link"
              onClick={() => openExternal(code.address).catch(toastError)}
            >
              <ExternalLink aria-hidden />
              {texts.openInBrowser}
            </Button>
          )}
          <span className="flex flex-wrap gap-stack">
            <Button
              variant="ghost"
              size="xs"
              testid="feishu-qr-restart-btn"
              disabled={isGenerating}
              onClick={editor.startPairing}
            >
              {texts.newCode}
            </Button>
            <Button variant="ghost" size="xs" testid="feishu-qr-manual-btn" onClick={editor.qr.cancel}>
              {texts.byHand}
            </Button>
          </span>
        </div>
      </div>
      <PairingError editor={editor} />
    </div>
  );
}

/**
 * Takes the whole editor where ZuliFields takes a picker, because pairing needs editor.qr and
 * editor.startPairing as well.
 */
function FeishuFields({ editor }: { editor: ConnectorEditorStore }) {
  const texts = useConnectorTexts();
  const picker = editor.pickers.feishu;
  const { robots, isAdding, credentials } = useStore(picker.state);
  // The pairing button stays above the list, so a scan can be started without opening the form
  // first.
  if (!isAdding && robots.length > 0) {
    return (
      <>
        <span className="flex flex-col items-start gap-item-gap">
          <PairingButton editor={editor} />
          <PairingError editor={editor} />
        </span>
        <RobotList
          picker={picker}
          heading={texts.configuredRobots}
          addLabel={texts.addFeishuRobot}
          describe={(robot) => {
            // The first of name, appId and key that isn't blank. A robot named 'Helper' with appId
            // 'a1' reads 'Helper · a1'; without a name it reads 'a1' once, not twice.
            const shown = robot.name?.trim() || robot.appId || robotKey(robot);
            return robot.appId && robot.appId !== shown ? `${shown} · ${robot.appId}` : shown;
          }}
        />
      </>
    );
  }
  // Scanning and typing are offered together. The typed half merges one member at a time into the
  // credentials, so a change of domain leaves the name, App ID and secret as they were.
  return (
    <>
      <Pairing editor={editor} />
      <div className="flex items-center gap-item-gap text-muted-foreground text-xs">
        <span aria-hidden className="h-hairline flex-1 bg-border-subtle" />
        {texts.orByHand}
        <span aria-hidden className="h-hairline flex-1 bg-border-subtle" />
      </div>
      <FormField label={texts.robotName}>
        <Input
          autoComplete="off"
          placeholder={texts.robotName}
          value={credentials.robotName}
          onValueChange={(robotName) => picker.enter({ robotName })}
        />
      </FormField>
      <div className="grid grid-cols-2 gap-card-gap">
        <FormField label={texts.feishuAppId}>
          <Input
            autoComplete="off"
            placeholder={texts.feishuAppIdPlaceholder}
            value={credentials.appId}
            onValueChange={(appId) => picker.enter({ appId })}
          />
        </FormField>
        <FormField label={texts.feishuAppSecret}>
          <Input
            type="password"
            autoComplete="off"
            placeholder={texts.feishuAppSecret}
            value={credentials.secret}
            onValueChange={(secret) => picker.enter({ secret })}
          />
        </FormField>
      </div>
      <div className="flex items-center justify-between">
        <span className="font-medium text-sm">{texts.feishuDomain}</span>
        <ChoiceButtons
          label={texts.feishuDomain}
          choices={(['feishu', 'lark'] as const).map((key) => ({
            key,
            text: texts.domains[key],
            testId: `feishu-domain-${key}`,
          }))}
          chosen={credentials.domain}
          onChoose={(domain) => picker.enter({ domain })}
        />
      </div>
      {robots.length > 0 && (
        <LinkButton
          testid="feishu-back-to-list"
          onClick={() => {
            // The pairing is called off too, since the list that follows has no place for a code.
            editor.qr.cancel();
            // Ends the adding and, if the chosen robot is listed, reports it to onChosen again,
            // which makes up for the onAdding that opened the form.
            picker.stopAdding();
            // Reads the list afresh. With isAdding already false, leftover text can't bring the
            // form back unless the list comes back empty. The promise needs no catch here, because
            // load puts its failures into the picker's error.
            picker.load();
          }}
        >
          {texts.backToFeishuRobots}
        </LinkButton>
      )}
    </>
  );
}

interface RobotFieldsProps {
  editor: ConnectorEditorStore;
  kind: 'zuli' | 'feishu';
}

/** Through which robot the messenger's connector speaks. */
export function RobotFields({ editor, kind }: RobotFieldsProps) {
  const texts = useConnectorTexts();
  // The same kind picks the picker here and the field set below, so both belong to one messenger.
  const picker = editor.pickers[kind];
  // Loading replaces the fields, but an error stands above them. After a failed read the user can
  // still type, yet isBlocked holds up the save until a new read succeeds or a pairing clears the
  // error, unless the connector keeps its stored robot.
  const { isLoading, error } = useStore(picker.state);
  return (
    <>
      {error && (
        <ErrorLine>
          <span className="min-w-none flex-1">
            {texts.robotsFailed} {error}
          </span>
          <Button variant="outline" size="xs" onClick={picker.load}>
            {texts.readAgain}
          </Button>
        </ErrorLine>
      )}
      {isLoading && <LoadingLine>{texts.readingRobots}</LoadingLine>}
      {!isLoading && (kind === 'zuli' ? <ZuliFields picker={picker} /> : <FeishuFields editor={editor} />)}
    </>
  );
}
