/*
  Các món đang bán. Thêm một món: chép cả đoạn từ { đến }, dán xuống dưới rồi sửa chữ trong ngoặc kép.

  ten   tên món
  gia   giá bán, như "150.000". Để trống thì khách thấy lời mời hỏi giá.
  moTa  một câu về món hàng
  anh   ảnh trong thư mục này, như "anh/ao-do.jpg"
*/
const MON_HANG = [
  {
    ten: "{{product}}",
    gia: "{{price}}",
    moTa: "",
    anh: "",
  },
];
