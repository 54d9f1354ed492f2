/** Every control in every state, as the look draws them: for the eye, the keyboard and the checks. */
import { useState, type ReactNode } from "react";
import { Bar } from "../kit/bar.tsx";
import { Button, IconButton, type ButtonKind } from "../kit/button.tsx";
import { Card, Pill } from "../kit/card.tsx";
import { CheckRow, Choice } from "../kit/checkbox.tsx";
import { ConfirmBox } from "../kit/confirm-box.tsx";
import { CommandLine } from "../kit/command-line.tsx";
import { Details } from "../kit/details.tsx";
import { Dialog } from "../kit/dialog.tsx";
import { FileButton } from "../kit/file-button.tsx";
import { Field, Form } from "../kit/form.tsx";
import { Fold } from "../kit/fold.tsx";
import { Hourglass } from "../kit/hourglass.tsx";
import { Icon, ICONS, type IconName } from "../kit/icon.tsx";
import { Mark } from "../kit/mark.tsx";
import { keepOpenOnPanelEscape, ModelMenu, type ModelSubmenu } from "../kit/model-menu.tsx";
import { OptionList } from "../kit/option-list.tsx";
import { PageError } from "../kit/page-error.tsx";
import { Popover } from "../kit/popover.tsx";
import { RadioGroup } from "../kit/radio-group.tsx";
import { SecretField } from "../kit/secret-field.tsx";
import { Select } from "../kit/select.tsx";
import { SignLine } from "../kit/sign-line.tsx";
import { StateDot } from "../kit/state-dot.tsx";
import { Tabs } from "../kit/tabs.tsx";
import { TextArea, TextInput } from "../kit/text-fields.tsx";
import { CardTitle, PageTitle, SectionTitle } from "../kit/text.tsx";
import { Tooltip } from "../kit/tooltip.tsx";

/** The texts of the gallery's own places, by key. */
export const GALLERY_TEXTS: Readonly<Record<string, string>> = {
  "gallery.title": "Bộ điều khiển",
  "gallery.buttons": "Nút",
  "gallery.fields": "Ô nhập",
  "gallery.customer": "Tên khách",
  "gallery.price": "Giá",
  "gallery.priceError": "Ghi giá bằng số, ví dụ 300000.",
  "gallery.order": "Mã đơn",
  "gallery.note": "Ghi chú",
  "gallery.day": "Ngày giao",
  "gallery.time": "Ngày và giờ đăng",
  "gallery.key": "Khoá",
  "gallery.keyError": "Khoá này không còn dùng được. Tạo khoá mới rồi dán lại.",
  "gallery.selects": "Danh sách chọn",
  "gallery.choices": "Lựa chọn",
  "gallery.tabs": "Thẻ chuyển và câu trả lời",
  "gallery.dialog": "Hộp thoại",
  "gallery.rename": "Đổi tên việc này",
  "gallery.newName": "Tên mới",
  "gallery.marks": "Nhãn và dấu",
  "gallery.usage": "Claude, AI chính, đã dùng 42 %",
  "gallery.model": "AI cho tin nhắn này",
  "gallery.models": "Bảng chọn mô hình",
  "gallery.cards": "Thẻ và thông báo",
  "gallery.plain": "Thẻ thường",
  "gallery.remove": "Gỡ việc lẻ này? Các tệp đã tạo vẫn nằm trong thư mục.",
  "gallery.removeYes": "Gỡ việc",
  "gallery.keep": "Giữ lại",
  "gallery.lists": "Dải báo, danh sách",
  "gallery.progress": "Tiến độ",
  "gallery.signs": "Tình trạng và phần gập lại",
  "gallery.tone": "Cách viết",
  "gallery.checklist": "Danh sách kiểm tra",
  "gallery.help": "Chỉ từng bước",
  "gallery.rows": "Hàng trong thẻ, nút ở cuối",
  "gallery.accounts": "Tài khoản đã nối",
  "gallery.icons": "Biểu tượng",
};

/**
 * Buttons draws one row for each entry, in this order. The type turns away an unknown kind but
 * doesn't notice a missing one, so a new kind has to be added here to be seen.
 */
const KINDS: readonly ButtonKind[] = ["primary", "secondary", "ghost", "danger"];

/**
 * The heading is repeated on each option instead of nesting the options under it, and those with
 * the same heading stand together. The state in Choices holds the value; the label is only for
 * display.
 */
const BANKS = [
  { value: "vcb", label: "Vietcombank", heading: "Hay dùng" },
  { value: "tcb", label: "Techcombank", heading: "Hay dùng" },
  { value: "acb", label: "Á Châu", heading: "Ngân hàng khác" },
  { value: "mb", label: "Quân Đội", heading: "Ngân hàng khác" },
];

/**
 * The key is used twice: for the heading's text and as data-panel, by which a panel can be found
 * without knowing its words. It has to be among the texts given to the translator, as the ones in
 * GALLERY_TEXTS are.
 */
function Panel({ titleKey, children }: { readonly titleKey: string; children: ReactNode }) {
  return (
    <section className="gallery-panel" data-panel={titleKey}>
      <SectionTitle textKey={titleKey} />
      {children}
    </section>
  );
}

/**
 * Each kind comes plain, pressed, busy, disabled and small with an icon, so four kinds make twenty
 * buttons. None has a click handler: the states are fixed by props, and pressing a button doesn't
 * move it from one to the next.
 */
function Buttons() {
  // The icon buttons have no text, so each needs an aria-label, and the labels differ to tell the
  // states apart by name. The file buttons take a label even with iconOnly. Their handlers are
  // empty, so chosen files go nowhere.
  return (
    <Panel titleKey="gallery.buttons">
      {KINDS.map((kind) => (
        <div key={kind} className="row row-wrap">
          <Button kind={kind}>Lưu bài</Button>
          <Button kind={kind} pressed>
            Đã chọn
          </Button>
          <Button kind={kind} busy>
            Đang lưu
          </Button>
          <Button kind={kind} disabled>
            Lưu sau
          </Button>
          <Button kind={kind} size="sm" icon="check">
            Lưu nhanh
          </Button>
        </div>
      ))}
      <div className="row">
        <IconButton icon="attach" aria-label="Đính kèm" />
        <IconButton icon="attach" aria-label="Đã đính kèm" pressed />
        <IconButton icon="attach" aria-label="Đang tải" busy />
        <IconButton icon="attach" aria-label="Chưa đính kèm được" disabled />
        <IconButton icon="attach" aria-label="Đính kèm nhanh" size="sm" />
        <FileButton icon="imageAdd" label="Thêm ảnh" accept="image/*" onFiles={() => {}} />
        <FileButton icon="attach" label="Chọn tệp" iconOnly onFiles={() => {}} />
      </div>
    </Panel>
  );
}

/**
 * The fields have only starting values, so the browser keeps what is typed and this component
 * needs no state. The price field's error is fixed as well: it stays when the text is corrected,
 * because nothing here checks the input.
 */
function Fields() {
  // "ba trăm" is a price in words, which fits the error asking for digits. The two date fields
  // need their values in the form HTML prescribes, 2026-12-18 and 2026-12-18T11:30; a value in
  // another order would leave them blank.
  return (
    <Panel titleKey="gallery.fields">
      <Field labelKey="gallery.customer">
        <TextInput placeholder="Ví dụ: Nguyễn Thị Mỹ Duyên" />
      </Field>
      <Field labelKey="gallery.price" errorKey="gallery.priceError">
        <TextInput defaultValue="ba trăm" />
      </Field>
      <Field labelKey="gallery.order">
        <TextInput disabled defaultValue="BEPMAY 1042" />
      </Field>
      <Field labelKey="gallery.note">
        <TextArea defaultValue="Giao trước 9 giờ. Gọi cửa trước khi tới, nhà có người ốm." />
      </Field>
      <div className="pair">
        <Field labelKey="gallery.day">
          <TextInput type="date" defaultValue="2026-12-18" />
        </Field>
        <Field labelKey="gallery.time">
          <TextInput type="datetime-local" defaultValue="2026-12-18T11:30" />
        </Field>
      </div>
    </Panel>
  );
}

/**
 * Four controls can really be changed, and each has its own state here. The others show a fixed
 * state: their handlers are empty, so the value handed in stays the same whatever is pressed.
 */
function Choices() {
  // Has to be one of the values in BANKS, not a label.
  const [bank, setBank] = useState("vcb");
  const [photo, setPhoto] = useState(true);
  // The two values are spelled out as a type, because useState would otherwise widen "all" to
  // string and accept any text.
  const [shown, setShown] = useState<"all" | "running">("all");
  const [shop, setShop] = useState(true);
  // Two panels come from one component, hence the fragment. The controls are shown in pairs of
  // unlike states: a select in use and a disabled one, a row to tick and a locked one, a filled
  // choice and an empty one.
  return (
    <>
      <Panel titleKey="gallery.selects">
        <Select name="bank" label="Ngân hàng" options={BANKS} value={bank} onChange={setBank} />
        <Select
          name="channel"
          label="Kênh"
          options={[{ value: "", label: "Chưa có kênh" }]}
          value=""
          onChange={() => {}}
          disabled
        />
      </Panel>
      <Panel titleKey="gallery.choices">
        <CheckRow label="Gửi kèm ảnh" checked={photo} onChange={setPhoto} />
        <CheckRow label="Luôn giữ bản nháp" checked disabled onChange={() => {}} />
        <RadioGroup
          name="shown"
          label="Việc nào hiện ra"
          options={[
            { value: "all", label: "Tất cả" },
            { value: "running", label: "Đang làm" },
          ]}
          value={shown}
          onChange={setShown}
        />
        <Choice label="Trang bán hàng có mã QR" checked={shop} onChange={setShop}>
          <span>
            <span className="label">Trang bán hàng có mã QR</span>
            <span className="caption soft">Khách quét mã là chuyển khoản đúng số tiền.</span>
          </span>
        </Choice>
        <Choice label="Ý tưởng còn trống" checked={false} onChange={() => {}} />
      </Panel>
    </>
  );
}

/**
 * Holds one state for each of the three controls, so a choice in one leaves the others as they
 * are. The first tabs have content beneath them that follows the choice; the second are the bar
 * alone.
 */
function TabsAndOptions() {
  // Also picks the text under the tabs: "chat" shows the one for messages, and the only other
  // value, "points", the one for save points.
  const [tab, setTab] = useState<"chat" | "points">("chat");
  const [look, setLook] = useState("fb");
  // Holds the value of an answer, not its number. "allow" is the option numbered 1, so the list
  // starts with its first answer chosen.
  const [answer, setAnswer] = useState("allow");
  // The second bar has one short label and one far longer, and is set to nowrap, so it shows what
  // becomes of tabs that need more width than there is.
  return (
    <Panel titleKey="gallery.tabs">
      <Tabs
        label="Phần"
        options={[
          { value: "chat", label: "Trò chuyện", icon: "chat" },
          { value: "points", label: "Điểm lưu", icon: "savePoints" },
        ]}
        value={tab}
        onChange={setTab}
      >
        <p>{tab === "chat" ? "Lời nhắn với AI" : "Các điểm đã lưu"}</p>
      </Tabs>
      <Tabs
        label="Kênh đăng"
        look="underline"
        nowrap
        options={[
          { value: "fb", label: "Trang Bếp Mây" },
          { value: "zalo", label: "Nhóm khách quen mua bánh mỗi cuối tuần ở Huế" },
        ]}
        value={look}
        onChange={setLook}
      />
      <OptionList
        label="Trả lời"
        options={[
          { value: "allow", number: 1, text: "Cho phép" },
          { value: "remember", number: 2, text: "Cho phép và nhớ cho dự án này" },
          { value: "no", number: 3, text: "Không, để mình nói cách khác" },
        ]}
        value={answer}
        onChoose={setAnswer}
      />
    </Panel>
  );
}

/**
 * Goes the full way of a dialog: the button opens it, sending the form stores the name and closes
 * it, and cancelling closes it without storing. The name also stands outside the dialog, where the
 * outcome can be read afterwards.
 */
function RenameDialog() {
  const [open, setOpen] = useState(false);
  // Feeds both the paragraph and the starting value of the field. Typing doesn't change it; only
  // sending the form does.
  const [name, setName] = useState("Chuyển khoản bằng mã QR");
  return (
    <Panel titleKey="gallery.dialog">
      <Button onClick={() => setOpen(true)}>Đổi tên việc</Button>
      <p data-renamed>{name}</p>
      <Dialog open={open} onClose={() => setOpen(false)} titleKey="gallery.rename">
        <Form
          name="rename"
          onSubmit={(form) => {
            // The field keeps its own text, so it is read from the form on sending. "title" must
            // match the name of the TextInput below: with another name namedItem gives null, and
            // reading value throws. The cast is needed because the type of namedItem is wider. An
            // empty name is taken as it is.
            setName((form.elements.namedItem("title") as HTMLInputElement).value);
            // React puts this together with the new name into one redraw, so the dialog goes and
            // the paragraph changes at the same moment.
            setOpen(false);
          }}
        >
          <Field labelKey="gallery.newName">
            <TextInput name="title" defaultValue={name} />
          </Field>
          <div className="dialog-actions">
            <Button onClick={() => setOpen(false)}>Huỷ</Button>
            <Button kind="primary" submit>
              Lưu tên
            </Button>
          </div>
        </Form>
      </Dialog>
    </Panel>
  );
}

/**
 * Nothing here has state or reacts to a click. Each combination is written out with its props, so
 * a new tone or mark state appears only once a line is added for it.
 */
function Marks() {
  // The pills carry their meaning in words, while the dots have none and therefore get a title.
  // The marks show one letter as fallback, once each as lead, plain, dim and not ready, and small.
  return (
    <Panel titleKey="gallery.marks">
      <div className="row row-wrap">
        <Pill tone="ok">Đang chạy tốt</Pill>
        <Pill tone="warn">Cần bạn</Pill>
        <Pill tone="bad">Đã hỏng</Pill>
        <Pill tone="neutral">Chưa bắt đầu</Pill>
        <Pill tone="selected">2 đang làm</Pill>
      </div>
      <div className="row">
        <StateDot pulse title="Đang làm" />
        <StateDot title="Có kết quả mới" />
        <StateDot tone="warn" title="Chờ bạn trả lời" />
        <Mark state="lead" fallback="C" />
        <Mark fallback="X" />
        <Mark state="dim" fallback="A" notReady />
        <Mark sm fallback="C" />
        <Tooltip textKey="gallery.usage">
          <span>Claude</span>
        </Tooltip>
      </div>
    </Panel>
  );
}

/**
 * Keeps two sorts of state apart. Account, model and effort are choices and outlast the popover;
 * open and menu only say what is on view, and menu starts afresh each time the popover opens or
 * closes.
 */
function Models() {
  const [open, setOpen] = useState(false);
  const [account, setAccount] = useState("main");
  const [model, setModel] = useState("");
  const [effort, setEffort] = useState("medium");
  // The submenu and the width sit in one object, so they change in one step. Without sub, no
  // submenu is open.
  const [menu, setMenu] = useState<{ sub?: ModelSubmenu; narrow: boolean }>({ narrow: false });
  // The handlers for account, effort and model only store the value and don't close the popover,
  // so several things can be set in one visit. When the menu reports a submenu without a width,
  // narrow falls back to false.
  return (
    <Panel titleKey="gallery.models">
      <Popover
        open={open}
        onOpenChange={(next) => {
          setOpen(next);
          // Runs on opening as well as on closing. Leaving sub out clears it; otherwise the
          // popover could come back with the submenu that was open last.
          setMenu({ narrow: false });
        }}
        onEscape={keepOpenOnPanelEscape}
        titleKey="gallery.model"
        trigger={<Button iconAfter="chevronDown">Chọn mô hình</Button>}
      >
        <Select
          name="account"
          label="Tài khoản"
          options={[
            { value: "main", label: "Claude · Tài khoản chính" },
            { value: "spare", label: "Claude · Tài khoản phụ" },
          ]}
          value={account}
          onChange={setAccount}
        />
        <hr className="menu-line" />
        <ModelMenu
          value={model}
          models={[
            { value: "", label: "Mặc định (Opus 5.5)" },
            { value: "fable", label: "Fable 5.2", hint: "Việc khó, cần nghĩ lâu" },
            { value: "haiku", label: "Haiku 5.5", hint: "Việc ngắn, cần nhanh" },
          ]}
          older={[{ value: "opus-4", label: "Opus 4" }]}
          effort={{
            value: effort,
            options: [
              { value: "low", label: "Thấp" },
              { value: "medium", label: "Vừa" },
              { value: "high", label: "Cao" },
            ],
            onChange: setEffort,
          }}
          onChange={setModel}
          sub={menu.sub}
          narrow={menu.narrow}
          onSubChange={(sub, narrow = false) => setMenu({ sub, narrow })}
          labels={{
            models: "Mô hình",
            effort: "Mức suy nghĩ",
            older: "Mô hình cũ",
            back: "Quay lại",
            hint: "Nghĩ kỹ hơn thì lâu hơn.",
          }}
        />
      </Popover>
    </Panel>
  );
}

/**
 * All of it stands still: the question has empty handlers and stays after either answer, and the
 * bars have fixed percentages. This way each notice can be looked at for as long as needed.
 */
function Cards() {
  // The three compact cards differ in tone alone: none, notice and error. The question names its
  // own text for cancelling, which the sidebar's row leaves to the control. The path in Details is
  // JSX text, where a backslash is an ordinary character; inside a string literal the \t of its
  // second folder would turn into a tab.
  return (
    <>
      <Panel titleKey="gallery.cards">
        <Card compact>
          <CardTitle textKey="gallery.plain" />
          <p className="soft">Nội dung của một việc.</p>
        </Card>
        <Card compact tone="notice">
          <p className="label strong">Claude nghỉ đến 14:30</p>
          <p className="label">Bạn có thể chờ, hoặc làm tiếp bằng tài khoản khác.</p>
        </Card>
        <Card compact tone="error">
          <p className="label strong">Chưa gửi được bài</p>
          <p className="label">Máy đang mất mạng. Bài vẫn còn nguyên ở đây.</p>
        </Card>
        <ConfirmBox
          bodyKey="gallery.remove"
          confirmKey="gallery.removeYes"
          cancelKey="gallery.keep"
          danger
          onConfirm={() => {}}
          onCancel={() => {}}
        />
        <PageError errorKey="errors.unknown" />
      </Panel>
      <Panel titleKey="gallery.lists">
        <div className="banner">
          <Icon name="info" size={18} />
          <span className="grow">Đã có bản mới 1.4.0</span>
          <Button kind="ghost" size="sm">
            Để sau
          </Button>
          <Button size="sm">Tải về</Button>
        </div>
        <Details>D:\Bếp Mây\trang-dat-banh\dat-banh.html</Details>
      </Panel>
      <Panel titleKey="gallery.progress">
        <Bar label="Tải ảnh" percent={62} />
        <Bar label="Tuần này" percent={86} warn thin />
      </Panel>
    </>
  );
}

/**
 * Shows the five signs one below the other, each with a sentence that tells the state in words
 * too. Only the busy line is marked live.
 */
function Signs() {
  // One fold starts closed and the other open, so both looks are seen without a click. The "2"
  // beside the second is plain text that matches its two list items; it isn't counted, so it has
  // to change along with the list.
  return (
    <Panel titleKey="gallery.signs">
      <div className="stack-close">
        <SignLine sign="ok">Khách mở trang được.</SignLine>
        <SignLine sign="busy" live>
          Đang đọc bảng giá
        </SignLine>
        <SignLine sign="warn">Ảnh nặng quá 20 MB. Chọn ảnh nhẹ hơn.</SignLine>
        <SignLine sign="bad">Ô liên hệ không nhận được tin.</SignLine>
        <SignLine sign="info">Bài hẹn giờ vẫn đăng khi máy này tắt.</SignLine>
      </div>
      <Fold titleKey="gallery.tone" note="Giữ chỗ trước">
        <p>Nói rõ số lượng và hạn đặt để khách chốt sớm.</p>
      </Fold>
      <Fold titleKey="gallery.checklist" note="2" open>
        <ul className="bullets">
          <li>Khách đặt được trọn một đơn trên điện thoại</li>
          <li>Tổng tiền đúng với cả 4 mẫu</li>
        </ul>
      </Fold>
      <div className="row">
        <Hourglass />
        <p>
          Còn <b className="figure-small">45</b> ngày
        </p>
      </div>
    </Panel>
  );
}

/**
 * Puts instructions and the field they lead to into one panel, once as it starts out and once
 * after a refused key. Both forms have an empty onSubmit, so a key typed here is neither kept nor
 * sent on.
 */
function StepByStep() {
  // Both secret fields are called "key", which doesn't clash because each belongs to a form of its
  // own, and the forms have different names. The steps inside the box are a separate list, so
  // their numbers begin at 1 again.
  return (
    <Panel titleKey="gallery.help">
      <ol className="how-to">
        <li>Mở trang tạo khoá.</li>
        <li>Chép khoá rồi dán vào ô dưới đây. Trang đó chỉ hiện khoá một lần.</li>
      </ol>
      <div className="well">
        <dl className="facts">
          <dt>Đưa trang lên mạng</dt>
          <dd>Pages (Edit)</dd>
          <dt>Đếm lượt ghé</dt>
          <dd>Account Analytics (Read)</dd>
        </dl>
        <ol className="how-to">
          <li>
            <Button size="sm" iconAfter="external">
              Mở trang tạo khoá
            </Button>
            Các quyền trên đã chọn sẵn.
          </li>
          <li>Dán khoá vào đây.</li>
        </ol>
        <Form name="key" className="field-row" onSubmit={() => {}}>
          <SecretField name="key" labelKey="gallery.key" />
          <Button submit kind="primary">
            Thêm khoá
          </Button>
        </Form>
      </div>
      <Form name="wrongKey" className="field-row" onSubmit={() => {}}>
        <SecretField name="key" labelKey="gallery.key" errorKey="gallery.keyError" />
        <Button submit>Thêm khoá</Button>
      </Form>
      <CommandLine>winget install --id Git.Git</CommandLine>
    </Panel>
  );
}

/**
 * Shows how a card with rows is put together: a head with a button at its end, the rows, and a
 * foot with the main action first. The classes do the layout, so the order of the elements within
 * a row matters.
 */
function Rows() {
  // In both rows the name comes first in a growing element, then the pill, then the button. The
  // button for going back stands in a foot outside the card, since it belongs to the page and not
  // to the card's content.
  return (
    <Panel titleKey="gallery.rows">
      <Card className="stack">
        <div className="card-head">
          <div className="grow">
            <CardTitle textKey="gallery.accounts" />
            <p className="caption muted">Khoá nằm trên máy này và không hiện lại.</p>
          </div>
          <Button kind="ghost" size="sm" className="flush-end">
            Chọn hết
          </Button>
        </div>
        <ul className="rows">
          <li>
            <span className="grow">Bếp Mây</span>
            <Pill tone="ok">Đang dùng được</Pill>
            <Button kind="ghost" size="sm" className="flush-end">
              Gỡ
            </Button>
          </li>
          <li>
            <span className="grow">Lớp làm bánh cuối tuần</span>
            <Pill tone="warn">Cần nối lại</Pill>
            <Button size="sm">Nối lại</Button>
          </li>
        </ul>
        <div className="card-foot">
          <Button kind="primary">Lưu lựa chọn</Button>
          <Button kind="ghost">Bỏ hết</Button>
        </div>
      </Card>
      <div className="page-foot">
        <Button kind="ghost" icon="back" className="flush">
          Quay lại
        </Button>
      </div>
    </Panel>
  );
}

/**
 * Sets the order of the panels. It holds no state itself: each group keeps its own, so a choice in
 * one redraws that group and not the whole gallery.
 */
export function Gallery() {
  // The icons come from the keys of ICONS, so a new icon turns up here without a change to this
  // list, unlike a new button kind. Object.keys gives plain strings, hence the cast. The title
  // tells an icon's name, which isn't written beside it.
  return (
    <main className="gallery">
      <PageTitle textKey="gallery.title" />
      <Buttons />
      <Fields />
      <Choices />
      <TabsAndOptions />
      <RenameDialog />
      <Marks />
      <Models />
      <Cards />
      <Signs />
      <StepByStep />
      <Rows />
      <Panel titleKey="gallery.icons">
        <ul className="gallery-icons">
          {(Object.keys(ICONS) as IconName[]).map((name) => (
            <li key={name} title={name}>
              <Icon name={name} size={20} />
            </li>
          ))}
        </ul>
      </Panel>
    </main>
  );
}
